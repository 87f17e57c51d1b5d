// Points, directions and matrices in homogeneous coordinates. A point is a row vector: p * M
// transforms it, and row 3 of M is the translation. Angles are in radians.
#pragma once

#include <cmath>

#include "lib/numeric/vectors.h"

using Pt3d = Fvector3d;

class Matrix;
class Plane;

constexpr float tolerance = 0.00001f;
inline bool isNothing(double value) {
  return std::fabs(value) < tolerance;
}

// The point (x, y, z) / AA. It is undefined if AA is 0.
class fPoint {
 public:
  fPoint() = default;
  fPoint(const Pt3d &p) : fPoint(p.x, p.y, p.z, 1) {}
  fPoint(float x, float y, float z, float w) : x(x), y(y), z(z), AA(w) {}
  fPoint(const fPoint &) = default;
  fPoint &operator=(const fPoint &) = default;
  virtual ~fPoint() = default;

  // Normalises the weight AA to 1; an undefined point becomes the origin. The function is const
  // because the point itself stays the same.
  void formulate() const;
  bool isUndefined() const { return AA == 0; }
  bool equal(const fPoint &q) const { return x == q.x && y == q.y && z == q.z && AA == q.AA; }

  void setX(float value) { x = value; }
  void setY(float value) { y = value; }
  void setZ(float value) { z = value; }
  void setAA(float value) { AA = value; }
  void setXYZ(float newX, float newY, float newZ, float w) { *this = {newX, newY, newZ, w}; }
  void setXYZ(const fPoint &q) { *this = q; }
  float getX() const { return AA == 0 ? 0 : x / AA; }
  float getY() const { return AA == 0 ? 0 : y / AA; }
  float getZ() const { return AA == 0 ? 0 : z / AA; }
  void getXYZ(float &outX, float &outY, float &outZ) const;
  Pt3d coordinates() const;

  float distance(const fPoint &q) const;
  float distance(float qx, float qy, float qz, float w) const { return distance({qx, qy, qz, w}); }
  fPoint negative() const { return {-x, -y, -z, AA}; }
  fPoint operator-() const { return negative(); }
  fPoint operator+(const fPoint &q) const { return coordinates() + q.coordinates(); }
  fPoint operator-(const fPoint &q) const { return *this + (-q); }
  fPoint operator*(float s) const { return coordinates() * s; }
  fPoint operator*(const Matrix &M) const;
  void scale(float sx, float sy, float sz);
  void deScale(float sx, float sy, float sz);
  // The point that divides the line from this point to q in the ratio a : b.
  fPoint proportionPoint(const fPoint &q, float a, float b) const;
  virtual void outputs() const;

 protected:
  mutable float x = 0, y = 0, z = 0, AA = 1;
};

// A direction.
class Vector : public fPoint {
 public:
  Vector() = default;
  Vector(const fPoint &p) : fPoint(p) {}
  Vector(const Pt3d &p) : fPoint(p) {}
  Vector(const fPoint &a, const fPoint &b) { setValue(a, b); }
  Vector(float x, float y, float z) : fPoint(x, y, z, 1) {}

  void setValue(const fPoint &p) { *this = p.coordinates(); }
  void setValue(const fPoint &a, const fPoint &b) { *this = b.coordinates() - a.coordinates(); }

  float length() const;
  // Scale the vector to length 1. If its length is 0, norm prints an error and normJudge returns -1
  // instead of 1.
  void norm();
  int normJudge();
  void normInNewSpace(float sx, float sy, float sz);

  float dotProduct(const Vector &v) const;
  float innerProduct(const Vector &v) const { return dotProduct(v); }
  float scalarProduct(const Vector &v) const { return dotProduct(v); }
  // Angles are -1 if either vector has length 0. The angle with a plane is that with its normal.
  float angle(const Vector &v) const;
  float cuteangle(const Vector &v) const;  // angle between the lines, at most pi / 2
  float angle(const Plane &q) const;
  Vector projection(const Plane &q) const;
  Vector projection(const Vector &n, const Vector &p) const;
  float projectedLength(const Vector &v) const;

  Vector operator+(const Vector &v) const { return coordinates() + v.coordinates(); }
  Vector operator-(const Vector &v) const { return coordinates() - v.coordinates(); }
  Vector operator*(float s) const { return Vector(s * x, s * y, s * z); }
  Vector operator/(float s) const;
  Vector negative() const { return fPoint::negative(); }
  Vector operator-() const { return negative(); }
  Vector operator*(const Matrix &M) const;  // ignores the translation
  Vector rotateX(float angle) const;
  Vector rotateY(float angle) const;
  Vector rotateZ(float angle) const;
  Vector vvScale(const Vector &v) const { return Vector(x * v.x, y * v.y, z * v.z); }

  // Whether the vectors are parallel, in the same or the opposite direction.
  int sameDirection(const Vector &v) const;
  int isEqual(const Vector &v) const;
  Vector vectorRightProduct(const Vector &v) const;  // this x v
  Vector vectorLeftProduct(const Vector &v) const { return v.vectorRightProduct(*this); }
  Vector vectorRightCross(const Vector &v) const { return vectorRightProduct(v); }
  Vector vectorLeftCross(const Vector &v) const { return vectorLeftProduct(v); }

  friend class Matrix;
};

// A transformation matrix. Initially, all elements are 0.
class Matrix {
 public:
  Matrix() = default;
  explicit Matrix(const float *values) { setValue(values); }
  Matrix(float m00, float m01, float m02, float m03, float m10, float m11, float m12, float m13,
         float m20, float m21, float m22, float m23, float m30, float m31, float m32, float m33)
      : m{{m00, m01, m02, m03}, {m10, m11, m12, m13}, {m20, m21, m22, m23}, {m30, m31, m32, m33}} {}

  void setValue(const float *values);
  void setValue(int i, int j, float value) { m[i][j] = value; }
  float getValue(int i, int j) const { return m[i][j]; }
  void reset() { *this = Matrix(); }
  void loadIdentity();

  Matrix mulRight(const Matrix &B) const;  // this * B
  Matrix mulLeft(const Matrix &B) const { return B.mulRight(*this); }
  Matrix operator*(const Matrix &B) const { return mulRight(B); }
  Matrix operator+(const Matrix &B) const;
  Matrix transpose();
  // Treats the vector as a column.
  Vector mulRight(const Vector &v) const;
  Vector operator*(const Vector &v) const { return mulRight(v); }

  // These functions append a step to the transformation. Those with "new" in their names first
  // reset it to the identity. Translations move the given point to the origin.
  Matrix translate(float tx, float ty, float tz);
  Matrix translate(const fPoint &p) { return translate(p.getX(), p.getY(), p.getZ()); }
  Matrix rotateX(float angle) { return rotate(0, angle); }
  Matrix rotateY(float angle) { return rotate(1, angle); }
  Matrix rotateZ(float angle) { return rotate(2, angle); }
  Matrix scaleXYZ(float sx, float sy, float sz);
  void newTranslate(float tx, float ty, float tz) { loadIdentity(), translate(tx, ty, tz); }
  void newRotateX(float angle) { loadIdentity(), rotateX(angle); }
  void newRotateY(float angle) { loadIdentity(), rotateY(angle); }
  void newRotateZ(float angle) { loadIdentity(), rotateZ(angle); }
  void newScaleXYZ(float sx, float sy, float sz) { loadIdentity(), scaleXYZ(sx, sy, sz); }
  // Sets the transformation into the coordinate frame with these axes. Their lengths don't matter.
  void newUVN(Vector U, Vector V, Vector N);

  void outputs() const;

 private:
  Matrix rotate(int axis, float angle);

  float m[4][4] = {};
};

// User CPU time of this process, in clock ticks, not seconds.
double getSeconds();
