// Planes, lines, local coordinate frames and cubes.
#pragma once

#include "toolkit/geometry/basics.h"

class Line;

// a x + b y + c z + d = 0
class Plane {
 public:
  Plane(float a, float b, float c, float d) : a(a), b(b), c(c), d(d) {}
  Plane(const fPoint &p1, const fPoint &p2, const fPoint &p3);
  Plane(const fPoint &p, const Vector &n) { setPara(p, n); }

  void setPara(const fPoint &p, const Vector &n);
  Vector getNVector() const { return Vector(a, b, c); }
  void getABCD(float &outA, float &outB, float &outC, float &outD) const;
  float distance(const fPoint &q) const;
  // Find the point P + t * D at which the line meets the plane. Return 0 if the two are parallel,
  // otherwise 1.
  int intersection(const Line &L, fPoint &out, float &t) const;
  int intersection(const Line &L, fPoint &out) const;
  // Angle between the normals, or between the normal and a direction; -1 if either has length 0.
  // Angles with planes and lines are at most pi / 2.
  float angle(const Plane &q) const;
  float angle(const Line &L) const;
  float angle(const Vector &v) const;
  Vector projection(const Vector &v) const;
  void outputs() const;

 private:
  float a, b, c, d;
};

// The points P + t * D.
class Line {
 public:
  enum Meeting { undefined = -1, parallel = 1, skew = 2, meeting = 3 };

  Line() = default;
  Line(const fPoint &p, const Vector &d);
  Line(const fPoint &a, const fPoint &b) : Line(a, Vector(a, b)) {}
  Line(const Plane &q, const Plane &r);  // parallel to the intersection, but through the origin

  fPoint getPoint(float t) const { return P.coordinates() + D.coordinates() * t; }
  void getPoint(float t, float &x, float &y, float &z) const { getPoint(t).getXYZ(x, y, z); }
  Vector getDirection() const { return D; }
  void getPara(fPoint &p, Vector &d) const { p = P, d = D; }

  int intersection(const Plane &q, fPoint &out) const { return q.intersection(*this, out); }
  int intersection(const Line &L2, Pt3d &out) const;  // returns a Meeting
  static double determinant2(double a, double b, double c, double d) { return a * d - c * b; }
  static double determinant3(double a, double b, double c, double d, double e, double f, double g,
                             double h, double i);
  float distance(const fPoint &q) const;
  float angle(const Plane &q) const;
  void norm() { D.norm(); }
  void normInNewSpace(float sx, float sy, float sz) { D.normInNewSpace(sx, sy, sz); }
  void outputs() const;

 private:
  fPoint P;
  Vector D;
};

// A new coordinate frame, whose origin and axes are given in the old coordinates.
class Coordinates {
 public:
  Coordinates(const fPoint &O, const Vector &Xn, const Vector &Yn, const Vector &Zn) {
    reset(O, Xn, Yn, Zn);
  }

  void reset(const fPoint &O, const Vector &Xn, const Vector &Yn, const Vector &Zn);
  void update();
  void selfTest() const;  // ends the program unless Zn is parallel to Xn x Yn
  void getOXYZ(fPoint &O, Vector &Xn, Vector &Yn, Vector &Zn) const;
  Matrix getMatrixO2N() const { return oldToNew; }
  Matrix getMatrixN2O() const { return newToOld; }

  // T is fPoint or Vector.
  template <class T>
  void toNewCoor(T &p) const {
    p = p * oldToNew;
  }
  template <class T>
  void toOldCoor(T &p) const {
    p = p * newToOld;
  }
  template <class T>
  void rotateAroundXn(T &p, float degrees) const {
    Matrix R;
    R.newRotateX(radians(degrees));
    p = p * oldToNew * R * newToOld;
  }
  template <class T>
  void rotateAroundYn(T &p, float degrees) const {
    Matrix R;
    R.newRotateY(radians(degrees));
    p = p * oldToNew * R * newToOld;
  }
  template <class T>
  void rotateAroundZn(T &p, float degrees) const {
    Matrix R;
    R.newRotateZ(radians(degrees));
    p = p * oldToNew * R * newToOld;
  }

 private:
  static float radians(float degrees) { return float(degrees * 3.1415926 / 180); }

  Matrix oldToNew, newToOld;
  Vector Xn, Yn, Zn;
  fPoint O;
};

// Eight corners, and two triangles for each of the six faces.
class Cube {
 public:
  enum Place { outside = 0, onEdge = 1, inside = 2, onCorner = 3 };
  static const int triangles[12][3];

  explicit Cube(const fPoint *corners);
  // Returns where p lies relative to the triangle between the corners `tri`, as a Place. The
  // triangle and p are first projected along the coordinate axis closest to the triangle's normal.
  int in3DTri(const int tri[3], const Pt3d &p) const;
  // The same in two dimensions.
  static int in2DTri(const float t[3][3], const float *q);
  // Whether the path from a through b to c turns left (1), right (-1) or hardly at all (0).
  static int areaSign(const float *a, const float *b, const float *c);

 private:
  fPoint corners[8];
};
