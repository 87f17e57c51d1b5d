/*
 * Builds planes, lines, coordinate frames and a point-in-triangle test on the vector and matrix
 * operations. Normals and directions are stored with whatever length they were given, so the
 * formulas divide by that length where it matters. Angle queries pass from Line or Vector to Plane
 * and on to the vector functions, and -1 travels back through orMessage, which can print a message
 * at more than one level. A frame computes both of its matrices in update(), which reset() calls
 * after storing the origin and axes.
 */
#include "toolkit/geometry/gprimitive.h"

#include <algorithm>
#include <cstdio>

#include "lib/program/fail.h"

namespace {

float orMessage(float angle, const char *message) {
  if (angle == -1) printf("%s", message);
  return angle;
}

}  // namespace

float Vector::angle(const Plane &q) const {
  return orMessage(q.angle(*this), "\nERROR:Vector::angle(Plane)");
}

Vector Vector::projection(const Plane &q) const {
  return q.projection(*this);
}

Vector Vector::projection(const Vector &n, const Vector &p) const {
  // Only the normal affects the result, because projecting a direction doesn't use the plane's
  // offset.
  return Plane(p, n).projection(*this);
}

// The normal is the cross product of two successive edges. Points on one line make it zero, which
// leaves the plane undefined.
Plane::Plane(const fPoint &p1, const fPoint &p2, const fPoint &p3)
    : Plane(p1, Vector(p1, p2).vectorRightProduct(Vector(p2, p3))) {}

void Plane::setPara(const fPoint &p, const Vector &n) {
  n.getXYZ(a, b, c);
  // Chosen so that p satisfies the equation: the normal (0, 0, 2) through (0, 0, 3) gives d = -6.
  d = -n.dotProduct(p);
}

void Plane::getABCD(float &outA, float &outB, float &outC, float &outD) const {
  outA = a;
  outB = b;
  outC = c;
  outD = d;
}

float Plane::distance(const fPoint &q) const {
  return std::fabs(getNVector().dotProduct(q) + d) / getNVector().length();
}

int Plane::intersection(const Line &L, fPoint &out, float &t) const {
  // Putting P + t * D into the plane equation gives t = -(n . P + d) / (n . D). For the plane z =
  // 3 and a line from the origin along (0, 0, 2), t = 3 / 2. A line lying within the plane also
  // returns 0, and `out` and t then keep their values.
  const float slope = getNVector().dotProduct(L.getDirection());
  if (isNothing(slope)) return 0;
  t = -(getNVector().dotProduct(L.getPoint(0)) + d) / slope;
  out = L.getPoint(t);
  return 1;
}

int Plane::intersection(const Line &L, fPoint &out) const {
  float t;
  return intersection(L, out, t);
}

float Plane::angle(const Plane &q) const {
  return orMessage(getNVector().cuteangle(q.getNVector()),
                   "\n ERROR: Plane::angle(Plane):Plane undefined");
}

float Plane::angle(const Line &L) const {
  return orMessage(getNVector().cuteangle(L.getDirection()), "\n Error: Plane::angle(Line)");
}

float Plane::angle(const Vector &v) const {
  // Unlike the two overloads above, this uses the signed angle, so a vector pointing against the
  // normal gives more than pi / 2.
  return orMessage(getNVector().angle(v), "\nPlane undefined, ERROR");
}

Vector Plane::projection(const Vector &v) const {
  const Vector n = getNVector();
  const float squared = n.dotProduct(n);
  if (isNothing(squared)) fail("the plane is undefined, ERROR");
  // Dividing by the squared length spares normalising n. With n = (0, 0, 2) and v = (1, 0, 3), the
  // factor is 6 / 4 = 1.5 and the result (1, 0, 0).
  return v - n * (n.dotProduct(v) / squared);
}

void Plane::outputs() const {
  printf("\n The plane is:\n %5.4f X + %5.4f Y + %5.4f Z + %5.4f = 0\n", a, b, c, d);
}

Line::Line(const fPoint &p, const Vector &d) : P(p), D(d) {
  P.formulate();
  D.formulate();
}

Line::Line(const Plane &q, const Plane &r)
    : Line(fPoint(), q.getNVector().vectorRightProduct(r.getNVector())) {}

int Line::intersection(const Line &L2, Pt3d &out) const {
  const Pt3d D1 = D.coordinates(), D2 = L2.D.coordinates();
  for (const Pt3d &d : {D1, D2})
    if (isNothing(d.x) && isNothing(d.y) && isNothing(d.z)) return undefined;

  // Up to sign, these are the components of D1 x D2, so all three vanish when the directions are
  // parallel. Coincident lines are therefore reported as parallel too.
  const float t1 = D1.x * D2.y - D2.x * D1.y, t2 = D1.y * D2.z - D2.y * D1.z,
              t3 = D1.x * D2.z - D1.z * D2.x;
  printf("====\nt1=%g\nt2=%g\nt3=%g\n", t1, t2, t3);
  if (isNothing(t1) && isNothing(t2) && isNothing(t3)) return parallel;

  // The determinant is d . (D1 x D2), which is zero when both lines lie in one plane.
  const Pt3d P1 = P.coordinates(), d = L2.P.coordinates() - P1;
  if (std::fabs(determinant3(d.x, d.y, d.z, D1.x, D1.y, D1.z, D2.x, D2.y, D2.z)) > tolerance)
    return skew;

  // Solve in the first coordinate plane in which the lines are not parallel.
  const float s = !isNothing(t1)   ? (d.x * D2.y - D2.x * d.y) / t1
                  : !isNothing(t2) ? (d.y * D2.z - D2.y * d.z) / t2
                                   : (d.x * D2.z - d.z * D2.x) / t3;
  // `out` is written only for lines that meet. For the x axis and a line through (2, 3, 0) along
  // (0, 1, 0), t1 = 1 and s = 2, giving (2, 0, 0).
  out = P1 + D1 * s;
  printf("Line: result: %g,%g,%g\n", out.x, out.y, out.z);
  return meeting;
}

double Line::determinant3(double a, double b, double c, double d, double e, double f, double g,
                          double h, double i) {
  return a * determinant2(e, f, h, i) - b * determinant2(d, f, g, i) + c * determinant2(d, e, g, h);
}

float Line::distance(const fPoint &q) const {
  // By Pythagoras, the squared distance is |v|^2 - (D . v)^2 / |D|^2. For D = (2, 0, 0) and v =
  // (3, 4, 0), this is (4 * 25 - 36) / 4 = 16, so the distance is 4.
  const Vector v(P, q);
  const double squared = D.dotProduct(D), along = D.dotProduct(v);
  if (isNothing(squared)) {
    printf("\nLine::distance(): the line meaningless:V = 0");
    return -1;
  }
  // For points on the line, rounding can make the squared distance negative.
  return float(std::sqrt(std::max(0.0, (squared * v.dotProduct(v) - along * along) / squared)));
}

float Line::angle(const Plane &q) const {
  return orMessage(q.angle(*this), "\nERROR: Line::angle(Plane)");
}

void Line::outputs() const {
  const Pt3d p = P.coordinates(), d = D.coordinates();
  printf("\n Line:  X = %5.4f + %5.4f * t", p.x, d.x);
  printf("\n        Y = %5.4f + %5.4f * t", p.y, d.y);
  printf("\n        Z = %5.4f + %5.4f * t\n", p.z, d.z);
}

void Coordinates::reset(const fPoint &origin, const Vector &x, const Vector &y, const Vector &z) {
  O = origin;
  Xn = x;
  Yn = y;
  Zn = z;
  update();
}

void Coordinates::update() {
  selfTest();
  // Moves the origin to zero first and then measures along the axes; with row vectors, that order
  // is T * U.
  const auto map = [](const fPoint &origin, const Vector &x, const Vector &y, const Vector &z) {
    Matrix T, U;
    T.loadIdentity();
    T.translate(origin);
    U.newUVN(x, y, z);
    return T * U;
  };
  oldToNew = map(O, Xn, Yn, Zn);
  // The way back is the same construction, applied to the old origin and axes as seen from the new
  // frame, so oldToNew must be set first. It is the inverse only if the axes are perpendicular to
  // each other.
  newToOld = map(fPoint() * oldToNew, Vector(1, 0, 0) * oldToNew, Vector(0, 1, 0) * oldToNew,
                 Vector(0, 0, 1) * oldToNew);
}

void Coordinates::selfTest() const {
  const Vector product = Xn.vectorRightProduct(Yn);
  // Left-handed frames pass as well, since sameDirection accepts opposite vectors. An axis of
  // length 0 does not.
  if (product.sameDirection(Zn)) return;
  printf("\n The following 3 vectors:");
  for (const Vector &axis : {Xn, Yn, Zn}) axis.outputs();
  printf("\n Xn * Yn = :");
  product.outputs();
  fail("New Coordinates can not form a XYZ system");
}

void Coordinates::getOXYZ(fPoint &origin, Vector &x, Vector &y, Vector &z) const {
  origin = O;
  x = Xn;
  y = Yn;
  z = Zn;
}

// The winding differs between triangles: the first two both run from 1 to 3 along their shared
// edge. in2DTri accepts either winding.
const int Cube::triangles[12][3] = {{0, 1, 3}, {2, 1, 3}, {1, 5, 2}, {2, 5, 6},
                                    {0, 1, 5}, {0, 4, 5}, {4, 5, 7}, {5, 6, 7},
                                    {0, 4, 7}, {0, 7, 3}, {2, 7, 3}, {2, 7, 6}};

Cube::Cube(const fPoint *eight) {
  std::copy(eight, eight + 8, corners);
}

int Cube::in3DTri(const int tri[3], const Pt3d &p) const {
  const fPoint &V0 = corners[tri[0]], &V1 = corners[tri[1]], &V2 = corners[tri[2]];
  const Pt3d n = Vector(V0, V1).vectorRightProduct(Vector(V1, V2)).coordinates();
  const float sizes[] = {std::fabs(n.x), std::fabs(n.y), std::fabs(n.z)};
  // Dropping the coordinate in which the normal is largest keeps the projected triangle as large
  // as possible, so it can't collapse into a line unless the original has. How far p is from the
  // plane has no influence.
  const int axis = int(std::max_element(sizes, sizes + 3) - sizes);
  const auto project = [axis](const Pt3d &from, float *to) {
    to[0] = axis == 0 ? from.y : from.x;
    to[1] = axis == 2 ? from.y : from.z;
  };
  float t[3][3], q[2];
  for (int i = 0; i < 3; i++) project(corners[tri[i]].coordinates(), t[i]);
  project(p, q);
  return in2DTri(t, q);
}

int Cube::in2DTri(const float t[3][3], const float *q) {
  const int a = areaSign(q, t[0], t[1]), b = areaSign(q, t[1], t[2]), c = areaSign(q, t[2], t[0]);
  printf("area0=%d, area1=%d, area2=%d\n", a, b, c);
  // Inside, all three signs agree and the sum is 3. On an edge, one is 0 and the others agree,
  // giving 2. On the extension of an edge, the others cancel, which counts as outside. At a
  // corner, two are 0.
  const int zeros = (a == 0) + (b == 0) + (c == 0), sum = std::abs(a + b + c);
  if (zeros == 3) fail("Error in Cube::InTri2D(): 4 in one line or coincide");
  if (zeros == 2) return onCorner;
  if (sum != 3 - zeros) return outside;
  return zeros == 1 ? onEdge : inside;
}

int Cube::areaSign(const float *a, const float *b, const float *c) {
  // This is twice the signed area of the triangle. The threshold is absolute, so with legs of
  // 0.005 the value 0.000025 already counts as 0.
  const double area =
      (double(b[0]) - a[0]) * (double(c[1]) - a[1]) - (double(c[0]) - a[0]) * (double(b[1]) - a[1]);
  return area > 0.0001 ? 1 : area < -0.0001 ? -1 : 0;
}
