// The elements of volumes, fields, meshes and point lists. Files contain them exactly as they are
// in memory, so the type and order of their members are part of the file formats.
#pragma once

struct UCvector2d {
  unsigned char x, y;
};
struct UCvector3d {
  unsigned char x, y, z;
};
struct Svector2d {
  short x, y;
};
struct Svector3d {
  short x, y, z;
};
struct Ivector2d {
  int x, y;
};
struct Ivector3d {
  int x, y, z;
};
inline Ivector3d operator+(const Ivector3d &a, const Ivector3d &b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Ivector3d operator-(const Ivector3d &a, const Ivector3d &b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
struct Ivector4d {
  int x, y, z, t;
};
struct Lvector2d {
  long x, y;
};
struct Lvector3d {
  long x, y, z;
};
struct Fvector2d {
  float x, y;
};
struct Fvector3d {
  float x, y, z;
};
inline Fvector3d operator+(const Fvector3d &a, const Fvector3d &b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Fvector3d operator-(const Fvector3d &a, const Fvector3d &b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Fvector3d operator*(const Fvector3d &a, float s) {
  return {a.x * s, a.y * s, a.z * s};
}
inline Fvector3d operator/(const Fvector3d &a, float s) {
  return {a.x / s, a.y / s, a.z / s};
}
struct Fvector4d {
  float x, y, z, t;
};
struct Dvector2d {
  double x, y;
};
struct Dvector3d {
  double x, y, z;
};

// Angles in degrees.
struct Fsphere {
  float radius, polar, azimuth;
};

// The attributes of a voxel that registrations compare: the kind of tissue boundary (Edge), the
// label (Tiss), and the composition of a ball around the voxel. Geom is the fraction of the ball
// that is not white matter, VNvlm the fraction of ventricles, CSFBG that of CSF and background.
// A fraction is stored as 306 times its value, and as 255 if that is more.
struct ImgAttribute {
  unsigned char Edge, Tiss, Geom, VNvlm, CSFBG;
};
struct HeadImgAttribute {
  unsigned char Edge, Tiss, Geom, BGvlm, CSFvlm, VNvlm;
};

struct DTItensor {
  float Dxx, Dyy, Dzz, Dxy, Dxz, Dyz;
};
struct DTIattribute {
  unsigned char Self[3], Mean[3], Vari[3], Edge, FA, FAedge;
};
