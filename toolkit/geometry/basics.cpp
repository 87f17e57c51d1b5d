/*
 * Implements the arithmetic of points, vectors and 4 x 4 matrices on which planes, lines and
 * frames are built. Measurements such as length and distance read their operands through
 * coordinates(), which calls formulate() and so may rewrite the stored weight even of a const
 * object. Matrix steps are multiplied on the right, so a row vector meets them in the order in
 * which they were appended. Vectors shorter than tolerance have no direction here: the functions
 * that need one return -1 or a zero vector instead.
 */
#include "toolkit/geometry/basics.h"

#include <sys/times.h>

#include <algorithm>
#include <cstdio>

#include "lib/numeric/vector_geometry.h"
#include "lib/program/fail.h"

void fPoint::formulate() const {
  // A weight within tolerance of 1 is left as it is, without rescaling the coordinates.
  if (isNothing(AA - 1)) return;
  const float w = AA;
  x = w == 0 ? 0 : x / w;
  y = w == 0 ? 0 : y / w;
  z = w == 0 ? 0 : z / w;
  AA = 1;
}

Pt3d fPoint::coordinates() const {
  formulate();
  return {x, y, z};
}

void fPoint::getXYZ(float &outX, float &outY, float &outZ) const {
  formulate();
  outX = x;
  outY = y;
  outZ = z;
}

float fPoint::distance(const fPoint &q) const {
  return float(Fvector3dmag(q.coordinates() - coordinates()));
}

fPoint fPoint::operator*(const Matrix &M) const {
  float r[4];
  // The raw weight takes part in the product, so the point need not be normalised first: a common
  // factor in all four components cancels in formulate() below.
  for (int j = 0; j < 4; j++)
    r[j] =
        x * M.getValue(0, j) + y * M.getValue(1, j) + z * M.getValue(2, j) + AA * M.getValue(3, j);
  const fPoint moved(r[0], r[1], r[2], r[3]);
  moved.formulate();
  return moved;
}

void fPoint::scale(float sx, float sy, float sz) {
  formulate();
  x *= sx;
  y *= sy;
  z *= sz;
}

void fPoint::deScale(float sx, float sy, float sz) {
  formulate();
  x /= sx;
  y /= sy;
  z /= sz;
}

fPoint fPoint::proportionPoint(const fPoint &q, float a, float b) const {
  if (a + b < tolerance) fail("ERROR: Image::proportion: viewpoint on object.");
  if (b < tolerance) {
    printf("\n ERROR: Image::dotOnImagePlane: viewpoint on view Plane");
    return q;
  }
  // Each end is weighted with the opposite part of the ratio. From x = 0 to x = 4 with a = 1 and b
  // = 3, this gives (0 * 3 + 4 * 1) / 4 = 1.
  return (coordinates() * b + q.coordinates() * a) / (a + b);
}

void fPoint::outputs() const {
  printf("\nthe point or vector is:(%g,%g,%g,%g)\n", x, y, z, AA);
}

float Vector::length() const {
  return float(Fvector3dmag(coordinates()));
}

int Vector::normJudge() {
  // length() also brings the weight to 1, so operator/ can then work on the raw x, y and z.
  const float size = length();
  *this = isNothing(size) ? Vector() : *this / size;
  return isNothing(size) ? -1 : 1;
}

void Vector::norm() {
  if (normJudge() == -1) printf("\nERROR:Vector::norm() failed");
}

void Vector::normInNewSpace(float sx, float sy, float sz) {
  // The result has length 1 only after division by the scales. For (3, 0, 0) and sx = 2, size is
  // 1.5 and x becomes 2, which is 1 in the new space.
  const float size = Vector(x / sx, y / sy, z / sz).length();
  x /= size;
  y /= size;
  z /= size;
}

float Vector::dotProduct(const Vector &v) const {
  const Pt3d a = coordinates(), b = v.coordinates();
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

float Vector::angle(const Vector &v) const {
  const float a = length(), b = v.length();
  if (isNothing(a) || isNothing(b)) return -1;
  // Rounding can push the cosine of parallel vectors slightly past 1, where acos would return NaN.
  return float(std::acos(std::clamp(double(dotProduct(v)) / (double(a) * b), -1.0, 1.0)));
}

float Vector::cuteangle(const Vector &v) const {
  const float a = length(), b = v.length();
  if (isNothing(a) || isNothing(b)) return -1;
  return float(std::acos(std::min(std::fabs(double(dotProduct(v))) / (double(a) * b), 1.0)));
}

float Vector::projectedLength(const Vector &v) const {
  const float size = v.length();
  if (!isNothing(size)) return dotProduct(v) / size;
  printf("\nERROR: Vector::projectedLength()");
  return -1;
}

Vector Vector::operator/(float s) const {
  return std::fabs(s) > tolerance ? Vector(x / s, y / s, z / s) : Vector();
}

Vector Vector::operator*(const Matrix &M) const {
  // Subtracting the image of the origin cancels the translation, which must not affect a
  // direction.
  return fPoint::operator*(M) - fPoint() * M;
}

Vector Vector::rotateX(float angle) const {
  Matrix R;
  R.newRotateX(angle);
  return fPoint::operator*(R);
}

Vector Vector::rotateY(float angle) const {
  Matrix R;
  R.newRotateY(angle);
  return fPoint::operator*(R);
}

Vector Vector::rotateZ(float angle) const {
  Matrix R;
  R.newRotateZ(angle);
  return fPoint::operator*(R);
}

int Vector::sameDirection(const Vector &v) const {
  const float between = angle(v);
  // Comparing exactly is fine, since angle() returns the literal -1 for a vector without length.
  if (between == -1) return 0;
  if (between < 0.001 || std::fabs(between - 3.1415926) < 0.001) return 1;
  printf("\nAngle of two vectors = %8.7f\n", between);
  return 0;
}

int Vector::isEqual(const Vector &v) const {
  return sameDirection(v) && isNothing(length() - v.length());
}

Vector Vector::vectorRightProduct(const Vector &v) const {
  return crossProduct(coordinates(), v.coordinates());
}

void Matrix::setValue(const float *values) {
  std::copy(values, values + 16, m[0]);
}

void Matrix::loadIdentity() {
  reset();
  for (int i = 0; i < 4; i++) m[i][i] = 1;
}

Matrix Matrix::mulRight(const Matrix &B) const {
  Matrix product;
  for (int i = 0; i < 4; i++)
    for (int j = 0; j < 4; j++)
      for (int k = 0; k < 4; k++) product.m[i][j] += m[i][k] * B.m[k][j];
  return product;
}

Matrix Matrix::operator+(const Matrix &B) const {
  Matrix sum = *this;
  for (int i = 0; i < 4; i++)
    for (int j = 0; j < 4; j++) sum.m[i][j] += B.m[i][j];
  return sum;
}

Matrix Matrix::transpose() {
  // Visiting only the elements below the diagonal swaps each pair once; a full loop would swap
  // everything back.
  for (int i = 0; i < 4; i++)
    for (int j = 0; j < i; j++) std::swap(m[i][j], m[j][i]);
  return *this;
}

Vector Matrix::mulRight(const Vector &v) const {
  float r[4];
  for (int i = 0; i < 4; i++) r[i] = m[i][0] * v.x + m[i][1] * v.y + m[i][2] * v.z + m[i][3] * v.AA;
  return fPoint(r[0], r[1], r[2], r[3]);
}

Matrix Matrix::translate(float tx, float ty, float tz) {
  return *this = *this * Matrix(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -tx, -ty, -tz, 1);
}

Matrix Matrix::rotate(int axis, float angle) {
  // The cyclic choice makes a positive angle turn axis `from` towards axis `to`. For axis 2 these
  // are 0 and 1, so a quarter turn takes (1, 0, 0) to (0, 1, 0).
  const int from = (axis + 1) % 3, to = (axis + 2) % 3;
  Matrix R;
  R.loadIdentity();
  R.m[from][from] = R.m[to][to] = std::cos(angle);
  R.m[from][to] = std::sin(angle);
  R.m[to][from] = -R.m[from][to];
  return *this = *this * R;
}

Matrix Matrix::scaleXYZ(float sx, float sy, float sz) {
  return *this = *this * Matrix(sx, 0, 0, 0, 0, sy, 0, 0, 0, 0, sz, 0, 0, 0, 0, 1);
}

void Matrix::newUVN(Vector U, Vector V, Vector N) {
  loadIdentity();
  // The axes are copies, so normalising them leaves the caller's vectors alone. Each fills a
  // column, which makes component j of p * M the dot product of p with axis j.
  Vector *const axes[] = {&U, &V, &N};
  for (int j = 0; j < 3; j++) {
    axes[j]->norm();
    axes[j]->getXYZ(m[0][j], m[1][j], m[2][j]);
  }
}

void Matrix::outputs() const {
  printf("\n");
  for (const auto &row : m)
    printf("\n(%5.3f)-(%5.3f)-(%5.3f)-(%5.3f)-", row[0], row[1], row[2], row[3]);
  printf("\n");
}

double getSeconds() {
  tms spent;
  times(&spent);
  return double(spent.tms_utime);
}
