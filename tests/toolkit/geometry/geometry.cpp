/*
 * Checks points, directions, matrices, planes, lines, frames and triangles against values worked
 * out by hand. Points carry a weight as their fourth number, and their place is the first three
 * divided by it. Matrices act on points written as rows, so turns and shifts added to a matrix
 * apply in the order of the calls. Calls that must end the process run inside runHere, which
 * reports the exit status.
 */
#include "tests/support/points.h"
#include "tests/support/support.h"
#include "toolkit/geometry/gprimitive.h"

namespace {

constexpr float pi = 3.14159265f;

TEST(Geometry, weightsOfPoints) {
  fPoint p(2, 4, 6, 2);
  EXPECT_EQ(p.getX(), 1);
  // equal compares the stored numbers, so the same place with another weight differs until
  // formulate() has divided by the weight.
  EXPECT_FALSE(p.equal(fPoint(1, 2, 3, 1)));
  p.formulate();
  EXPECT_TRUE(p.equal(fPoint(1, 2, 3, 1)));
  fPoint undefined(1, 1, 1, 0);
  EXPECT_TRUE(undefined.isUndefined());
  EXPECT_EQ(undefined.getX(), 0);
  expectPoint(undefined.coordinates(), {0, 0, 0});
  expectPoint(fPoint(0, 0, 0, 1).proportionPoint(fPoint(8, 0, 4, 2), 1, 3).coordinates(),
              {1, 0, 0.5});
  EXPECT_EQ(runHere([] { fPoint().proportionPoint(fPoint(), 0, 0); }).status, 1);
}

TEST(Geometry, directions) {
  const Vector x(1, 0, 0), y(0, 1, 0), none;
  Vector v(3, 4, 0);
  EXPECT_EQ(v.length(), 5);
  v.norm();
  expectPoint(v.coordinates(), {0.6f, 0.8f, 0});
  EXPECT_NEAR(x.angle(-x), pi, 1e-6);
  EXPECT_EQ(x.cuteangle(-x), 0);
  EXPECT_EQ(x.angle(none), -1);
  EXPECT_EQ(x.sameDirection(-x), 1);
  EXPECT_EQ(x.sameDirection(y), 0);
  EXPECT_EQ(x.sameDirection(none), 0);
  expectPoint(x.vectorRightProduct(y).coordinates(), {0, 0, 1});
  expectPoint(x.vectorLeftProduct(y).coordinates(), {0, 0, -1});
  expectPoint(Vector(1, 2, 3).projection(Vector(0, 0, 2), none).coordinates(), {1, 2, 0});
}

TEST(Geometry, matricesMoveRows) {
  Matrix M;
  expectPoint((fPoint(1, 2, 3, 1) * M).coordinates(), {0, 0, 0});
  M.loadIdentity();
  M.translate(1, 1, 1);
  // translate moves the origin to (1, 1, 1), so it subtracts from points; a Vector has no place
  // and stays as it is.
  expectPoint((fPoint(1, 2, 3, 1) * M).coordinates(), {0, 1, 2});
  expectPoint((Vector(1, 2, 3) * M).coordinates(), {1, 2, 3});
  M.rotateZ(pi / 2);
  expectPoint((fPoint(2, 1, 1, 1) * M).coordinates(), {0, 1, 0});
  // newRotateX discards what the matrix held, whereas rotateZ above was added to the shift: (2, 1,
  // 1) became (1, 0, 0) and then (0, 1, 0).
  M.newRotateX(pi / 2);
  expectPoint((fPoint(0, 1, 0, 1) * M).coordinates(), {0, 0, 1});
  expectPoint((M * Vector(0, 1, 0)).coordinates(), {0, 0, -1});
  M.newRotateY(pi / 2);
  expectPoint((fPoint(0, 0, 1, 1) * M).coordinates(), {1, 0, 0});
}

TEST(Geometry, planesAndLines) {
  const Plane plane(0, 0, 1, -5);
  EXPECT_EQ(plane.distance(fPoint(0, 0, 2, 1)), 3);
  fPoint out;
  float t;
  ASSERT_EQ(plane.intersection(Line(fPoint(), Vector(0, 0, 1)), out, t), 1);
  EXPECT_EQ(t, 5);
  expectPoint(out.coordinates(), {0, 0, 5});
  EXPECT_EQ(plane.intersection(Line(fPoint(), Vector(1, 0, 0)), out, t), 0);
  EXPECT_NEAR(plane.angle(Vector(0, 0, -1)), pi, 1e-6);
  EXPECT_EQ(plane.angle(Line(fPoint(), Vector(0, 0, -1))), 0);
  expectPoint(
      Plane(fPoint(1, 0, 0, 1), fPoint(0, 1, 0, 1), fPoint(0, 0, 1, 1)).getNVector().coordinates(),
      {1, 1, 1});
  EXPECT_NEAR(Line(fPoint(), Vector(2, 0, 0)).distance(fPoint(7, 3, 4, 1)), 5, 1e-5);

  // The meeting cases lie in the planes z = 0, x = 0 and y = 0 in turn, so no single pair of
  // coordinates can solve them all.
  const struct {
    Pt3d p1, d1, p2, d2;
    int result;
    Pt3d meeting;
  } cases[] = {
      {{0, 0, 0}, {1, 1, 0}, {1, 0, 0}, {0, 1, 0}, Line::meeting, {1, 1, 0}},
      {{0, 1, 1}, {0, 1, 2}, {0, 3, 0}, {0, 0, 1}, Line::meeting, {0, 3, 5}},
      {{1, 0, 1}, {1, 0, 2}, {0, 0, 2}, {1, 0, 1}, Line::meeting, {3, 0, 5}},
      {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 0, 0}, Line::parallel, {}},
      {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 1, 0}, Line::skew, {}},
      {{0, 0, 0}, {0, 0, 0}, {0, 0, 1}, {0, 1, 0}, Line::undefined, {}},
  };
  for (const auto &c : cases) {
    Pt3d at = {};
    EXPECT_EQ(Line(fPoint(c.p1), Vector(c.d1)).intersection(Line(fPoint(c.p2), Vector(c.d2)), at),
              c.result);
    expectPoint(at, c.meeting);
  }
}

TEST(Geometry, localFrames) {
  const Vector x(0, 1, 0), y(-1, 0, 0), z(0, 0, 1);
  const Coordinates frame(fPoint(1, 0, 0, 1), x, y, z);
  fPoint p(1, 1, 0, 1);
  frame.toNewCoor(p);
  expectPoint(p.coordinates(), {1, 0, 0});
  frame.toOldCoor(p);
  expectPoint(p.coordinates(), {1, 1, 0});
  // The angle is in degrees and the turn is about the frame's own origin: (1, 1, 0) lies at (0, 1,
  // 0) from it, turns to (-1, 0, 0) and so lands on (0, 0, 0).
  frame.rotateAroundZn(p, 90);
  expectPoint(p.coordinates(), {0, 0, 0});
  EXPECT_EQ(runHere([&] { Coordinates(fPoint(), x, y, y); }).status, 1);
}

TEST(Geometry, pointsInTriangles) {
  const float t[3][3] = {{0, 0}, {1, 0}, {0, 1}};
  const struct {
    float point[2];
    int place;
  } cases[] = {{{0.2f, 0.2f}, Cube::inside},
               {{0.5f, 0}, Cube::onEdge},
               {{0, 0}, Cube::onCorner},
               {{1, 1}, Cube::outside},
               {{2, 0}, Cube::outside}};
  for (const auto &c : cases) EXPECT_EQ(Cube::in2DTri(t, c.point), c.place) << c.point[0];

  fPoint corners[8];
  for (int i = 0; i < 8; i++)
    corners[i] = fPoint(i == 1 || i == 2 || i == 5 || i == 6, i % 4 > 1, i > 3, 1);
  const Cube cube(corners);
  // The x of 7 is far outside the cube but makes no difference, because this triangle is tested in
  // y and z alone.
  EXPECT_EQ(cube.in3DTri(Cube::triangles[2], {7, 0.2f, 0.1f}), Cube::inside);
  EXPECT_EQ(cube.in3DTri(Cube::triangles[2], {7, 0.6f, 0.9f}), Cube::outside);
}

}  // namespace
