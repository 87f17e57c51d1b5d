// The records that volumes, fields, meshes and point lists are made of. They go to and from files
// byte by byte, so their fields, widths and order are part of the file forms.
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

// What a registration compares: the kind of tissue boundary, the label, and the tissue mixture in
// a ball around the voxel (share that is not white matter, of ventricle, of CSF and background).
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
