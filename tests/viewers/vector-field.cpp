/*
 * Checks the geometry classes and the warp volume that the arrow viewer builds on. The geometry
 * tests compare points, vectors, matrices, planes, lines and frames with results worked out by
 * hand. The field tests write a small volume from a formula, load it as a WarpVolume and compare
 * samples, slopes, planes and strokes with that formula. Code that should end the process goes
 * through runHere(), which reports the exit status.
 */
#include "tests/support/support.h"
#include "viewers/arrow-viewer/gprimitive.h"
#include "viewers/arrow-viewer/slice_drawing.h"
#include "viewers/arrow-viewer/warp_volume.h"

namespace {

constexpr float pi = 3.14159265f;

void expectPoint(const Pt3d &p, const Pt3d &expected, float accuracy = 1e-5f) {
  EXPECT_NEAR(p.x, expected.x, accuracy);
  EXPECT_NEAR(p.y, expected.y, accuracy);
  EXPECT_NEAR(p.z, expected.z, accuracy);
}

// Points are homogeneous: a coordinate is the stored number divided by the weight, so (2, 4, 6, 2)
// has x = 1. equal() compares the stored numbers, so the same place with another weight differs
// until formulate() has divided by it. Weight 0 marks an undefined point, which reads as the
// origin.
TEST(Geometry, weightsOfPoints) {
  fPoint p(2, 4, 6, 2);
  EXPECT_EQ(p.getX(), 1);
  EXPECT_FALSE(p.equal(fPoint(1, 2, 3, 1)));
  p.formulate();
  EXPECT_TRUE(p.equal(fPoint(1, 2, 3, 1)));
  fPoint undefined(1, 1, 1, 0);
  EXPECT_TRUE(undefined.isUndefined());
  EXPECT_EQ(undefined.getX(), 0);
  expectPoint(undefined.coordinates(), {0, 0, 0});
  // The ratio 1 : 3 lies a quarter of the way along. The second point is (4, 0, 2) after division
  // by its weight, which gives (1, 0, 0.5).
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
  // Ignores the sense of a direction, so opposite vectors enclose 0 here and pi in angle().
  EXPECT_EQ(x.cuteangle(-x), 0);
  // A vector of length 0 has no direction. angle() reports this as -1, which is no possible angle.
  EXPECT_EQ(x.angle(none), -1);
  EXPECT_EQ(x.sameDirection(-x), 1);
  EXPECT_EQ(x.sameDirection(y), 0);
  EXPECT_EQ(x.sameDirection(none), 0);
  expectPoint(x.vectorRightProduct(y).coordinates(), {0, 0, 1});
  expectPoint(x.vectorLeftProduct(y).coordinates(), {0, 0, -1});
  // Removes the part along the given normal, whose length doesn't matter.
  expectPoint(Vector(1, 2, 3).projection(Vector(0, 0, 2), none).coordinates(), {1, 2, 0});
}

TEST(Geometry, matricesMoveRows) {
  Matrix M;
  // A new matrix is all zeros, not the identity. The product has weight 0 and therefore reads as
  // the origin.
  expectPoint((fPoint(1, 2, 3, 1) * M).coordinates(), {0, 0, 0});
  M.loadIdentity();
  M.translate(1, 1, 1);
  // translate() subtracts its arguments from a point, as when the origin is moved. Vectors have no
  // place and stay the same.
  expectPoint((fPoint(1, 2, 3, 1) * M).coordinates(), {0, 1, 2});
  expectPoint((Vector(1, 2, 3) * M).coordinates(), {1, 2, 3});
  M.rotateZ(pi / 2);
  // Steps apply in the order in which they were added: the translation turns (2, 1, 1) into (1, 0,
  // 0), then the rotation gives (0, 1, 0).
  expectPoint((fPoint(2, 1, 1, 1) * M).coordinates(), {0, 1, 0});
  // Unlike rotateZ() above, this replaces the matrix: the translation no longer has an effect.
  M.newRotateX(pi / 2);
  expectPoint((fPoint(0, 1, 0, 1) * M).coordinates(), {0, 0, 1});
  // A vector on the right counts as a column, which turns it the opposite way from a row on the
  // left.
  expectPoint((M * Vector(0, 1, 0)).coordinates(), {0, 0, -1});
  M.newRotateY(pi / 2);
  expectPoint((fPoint(0, 0, 1, 1) * M).coordinates(), {1, 0, 0});
}

TEST(Geometry, planesAndLines) {
  const Plane plane(0, 0, 1, -5);
  // The plane is z = 5. Inserting z = 2 gives -3, and the distance is its absolute value.
  EXPECT_EQ(plane.distance(fPoint(0, 0, 2, 1)), 3);
  fPoint out;
  float t;
  ASSERT_EQ(plane.intersection(Line(fPoint(), Vector(0, 0, 1)), out, t), 1);
  EXPECT_EQ(t, 5);
  expectPoint(out.coordinates(), {0, 0, 5});
  EXPECT_EQ(plane.intersection(Line(fPoint(), Vector(1, 0, 0)), out, t), 0);
  // For a vector the sense counts, for a line it doesn't: the same direction gives pi here and 0
  // below.
  EXPECT_NEAR(plane.angle(Vector(0, 0, -1)), pi, 1e-6);
  EXPECT_EQ(plane.angle(Line(fPoint(), Vector(0, 0, -1))), 0);
  expectPoint(
      Plane(fPoint(1, 0, 0, 1), fPoint(0, 1, 0, 1), fPoint(0, 0, 1, 1)).getNVector().coordinates(),
      {1, 1, 1});
  // The line is the x axis, so the distance is sqrt(3 * 3 + 4 * 4) = 5.
  EXPECT_NEAR(Line(fPoint(), Vector(2, 0, 0)).distance(fPoint(7, 3, 4, 1)), 5, 1e-5);

  // The three meeting pairs lie in the planes z = 0, x = 0 and y = 0, so no fixed pair of
  // coordinates is enough to solve them all. In the second, the first line reaches y = 3 after two
  // steps, at z = 1 + 2 * 2 = 5.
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
    // Starts at zero, which is also what the cases without a meeting point expect.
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
  // Relative to the origin (1, 0, 0) the point is (0, 1, 0), which is one unit along the frame's x
  // axis.
  frame.toNewCoor(p);
  expectPoint(p.coordinates(), {1, 0, 0});
  frame.toOldCoor(p);
  expectPoint(p.coordinates(), {1, 1, 0});
  // The angle is in degrees, while the matrices take radians. The axis passes through the frame's
  // origin, so the offset (0, 1, 0) turns into (-1, 0, 0).
  frame.rotateAroundZn(p, 90);
  expectPoint(p.coordinates(), {0, 0, 0});
  // Repeating the y axis as z gives no valid frame, which ends the process.
  EXPECT_EQ(runHere([&] { Coordinates(fPoint(), x, y, y); }).status, 1);
}

TEST(Geometry, pointsInTriangles) {
  const float t[3][3] = {{0, 0}, {1, 0}, {0, 1}};
  // The point (2, 0) lies on the extension of an edge. It must count as outside, not as on the
  // edge.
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
  // This triangle lies in a plane of constant x, so the x of the point is ignored, even a 7 far
  // away from the cube.
  EXPECT_EQ(cube.in3DTri(Cube::triangles[2], {7, 0.2f, 0.1f}), Cube::inside);
  EXPECT_EQ(cube.in3DTri(Cube::triangles[2], {7, 0.6f, 0.9f}), Cube::outside);
}

// Vectors of a field, by their voxel.
using VectorAt = std::function<Pt3d(const Pt3d &voxel)>;

// Writes fields for the tests below, with x running fastest, then y, then z. The three extra
// vectors are less than a slice of 20, so a reader has to round the number of slices down.
class Fields : public testing::Test {
 protected:
  // 5 x 4 x 3 voxels, and some bytes of a slice that isn't whole.
  const std::string &write(const VectorAt &vector) {
    std::vector<Pt3d> vectors;
    for (int z = 0; z < 3; z++)
      for (int y = 0; y < 4; y++)
        for (int x = 0; x < 5; x++) vectors.push_back(vector({float(x), float(y), float(z)}));
    vectors.resize(vectors.size() + 3);
    writeFile(name, vectors);
    return name;
  }

  const std::string name = "field";
  WorkingFolder folder;
};

// x' = 1.5 x + 0.25 y, y' = y - 0.5 z, z' = 0.125 x + 2 z
Pt3d linear(const Pt3d &p) {
  return {1.5f * p.x + 0.25f * p.y, p.y - 0.5f * p.z, 0.125f * p.x + 2 * p.z};
}

// Interpolation between voxels reproduces a linear map exactly, so the formula also gives the
// expected values at fractions. The last voxel (4, 3, 2) still belongs to the field, but a point
// slightly beyond it does not.
TEST_F(Fields, areSampledBetweenVoxels) {
  const WarpVolume field(write(linear), 5, 4, 1, 1, 1, 0);
  EXPECT_EQ(field.getZdim(), 3);
  for (const Pt3d &p : {Pt3d{0, 0, 0}, Pt3d{1.25f, 2.5f, 0.75f}, Pt3d{4, 3, 2}}) {
    Pt3d v;
    ASSERT_EQ(field.triInterpolationXYZ(p, v), 1);
    expectPoint(v, linear(p));
  }
  Pt3d v;
  EXPECT_EQ(field.triInterpolationXYZ(Pt3d{4.001f, 3, 2}, v), -1);
  EXPECT_EQ(field.triInterpolationXYZ(Pt3d{0, -0.001f, 2}, v), -1);
  EXPECT_EQ(field.getVectorAt(-1, 0, 0, v), -1);
}

TEST_F(Fields, tellHowDisplacementsChange) {
  const WarpVolume field(write(linear), 5, 4, 1, 1, 2, 0);
  // One row per component, one column per axis. The slopes are those of the displacement, so 1 is
  // subtracted on the diagonal: 1.5 - 1 = 0.5. Voxels are 2 deep, which halves the slopes along z:
  // (2 - 1) / 2 = 0.5.
  const float slopes[] = {0.5f, 0.25f, 0, 0, 0, -0.25f, 0.125f, 0, 0.5f};
  float J[9], grid[9];
  ASSERT_EQ(field.JacobiGrid(1, 1, 1, J), 1);
  for (int i = 0; i < 9; i++) EXPECT_NEAR(J[i], slopes[i], 1e-5) << i;
  ASSERT_EQ(field.Jacobi(1, 1, 1, grid), 1);
  for (int i = 0; i < 9; i++) EXPECT_EQ(grid[i], J[i]);
  ASSERT_EQ(field.Jacobi(0.5f, 1, 1, grid), 1);  // at the border slopes count half
  // Halfway between the border, where the slope is 0.25, and the next voxel with 0.5.
  EXPECT_NEAR(grid[0], 0.375, 1e-5);
  ASSERT_EQ(field.JacobiGrid(1, 2, 0, J), 1);
  EXPECT_NEAR(J[8], 0.25, 1e-5);
  EXPECT_EQ(field.Jacobi(4, 1, 1, J), -1);
  ASSERT_EQ(field.JacobiGridHalfVoxel(1, 1, 1, J), 1);
  // This variant gives the slopes of the stored vectors per voxel, without subtracting 1 and
  // without dividing by the voxel size: 1.5 and -0.5.
  EXPECT_NEAR(J[0], 1.5, 1e-5);
  EXPECT_NEAR(J[5], -0.5, 1e-5);
  EXPECT_EQ(field.JacobiGridHalfVoxel(0, 1, 1, J), -1);
}

TEST_F(Fields, tellTheLocalRotation) {
  const float angle = 0.3f;
  for (int axis : {0, 1, 2}) {
    // Each field has a single slope off the diagonal. For axis 2 it is x' = x - 0.3 y, and the
    // expected rotation has the full angle of 0.3.
    const WarpVolume field(write([=](const Pt3d &p) {
                             return p - Pt3d{(axis == 2) * angle * p.y, (axis == 0) * angle * p.z,
                                             (axis == 1) * angle * p.x};
                           }),
                           5, 4, 1, 1, 1, 0);
    Matrix M, expected;
    ASSERT_EQ(field.JacobiRotationMatrix(1.5f, 1.25f, 1, M), 1);
    expected.loadIdentity();  // turned the other way, as vectors are columns here
    if (axis == 0) expected.rotateX(-angle);
    if (axis == 1) expected.rotateY(-angle);
    if (axis == 2) expected.rotateZ(-angle);
    for (int i = 0; i < 4; i++)
      for (int j = 0; j < 4; j++) EXPECT_NEAR(M.getValue(i, j), expected.getValue(i, j), 1e-5);
  }
}

TEST_F(Fields, turnPlacesIntoDisplacementsAndBack) {
  // The last argument makes the volume exchange x and y while reading: (5, 1.5, 2.375) becomes
  // (1.5, 5, 2.375).
  WarpVolume field(write(linear), 5, 4, 1, 1, 1, 1);
  const Pt3d v = linear({3, 2, 1});
  expectPoint(field.getVectorAt(3, 2, 1), {v.y, v.x, v.z});
  // The first argument exchanges x and y again, the second subtracts the voxel's own position. The
  // vector becomes (2, -0.5, 1.375).
  field.reorganize(1, -1);
  expectPoint(field.getVectorAt(3, 2, 1), v - Pt3d{3, 2, 1});
  field.reorganize(0, 1);
  expectPoint(field.getVectorAt(3, 2, 1), v);
}

TEST_F(Fields, givePlanes) {
  const WarpVolume field(write([](const Pt3d &p) { return p; }), 5, 4, 1, 1, 1, 0);
  int k = 1;
  expectPoint(field.getZslice(k)[2 * 5 + 3], {3, 2, 1});
  // Planes across x and y are new arrays that the caller must delete, unlike the z slice above.
  std::unique_ptr<Pt3d[]> plane(field.getXslice(k));
  // Here z runs fastest, with 3 values per row: the index stands for y = 2, z = 2.
  expectPoint(plane[2 * 3 + 2], {1, 2, 2});
  plane.reset(field.getYslice(k));
  expectPoint(plane[2 * 5 + 3], {3, 1, 2});
  const struct { int asked, given; } cases[] = {{5, 4}, {-3, 0}};
  for (const auto &c : cases) {
    // The index is passed by reference. Outside the volume the result is null, and the index is
    // set to the nearest valid one.
    k = c.asked;
    EXPECT_EQ(field.getXslice(k), nullptr);
    EXPECT_EQ(k, c.given);
  }
}

// Nodes on the border of a plane are left out. With a gap of 1, columns 1 to 3 of rows 1 and 2
// remain, which is six nodes, and the undefined vector removes one arrow.
TEST_F(Fields, areDrawnAsGridsAndArrows) {
  const float undefined = -5000;
  const WarpVolume field(write([=](const Pt3d &p) {
                           if (p.x == 3 && p.y == 1) return Pt3d{undefined, 0, 0};
                           return Pt3d{p.x == 1 ? 0.5f : 3, 0, 4};
                         }),
                         5, 4, 1, 1, 1, 0);
  PlaneSettings settings;
  settings.GAP = 2;
  settings.ABSOLUTE_POS = false;
  settings.THRESH_LEN = 5;  // what most arrows have
  settings.zSlice = 1;
  // Nodes: columns 1 and 3 of row 1.
  std::vector<Stroke> strokes = meshStrokes(field, settings);
  ASSERT_EQ(strokes.size(), 3u);
  expectPoint(strokes[0][0].position, {1.5f, 1, 5});
  // The grid doesn't skip the undefined vector; its node is drawn far away.
  expectPoint(strokes[0][1].position, {3 + undefined, 1, 1});
  strokes = arrowStrokes(field, settings);
  ASSERT_EQ(strokes.size(), 1u);
  expectPoint(strokes[0][1].position, {1, 1, 1});  // too short

  settings.GAP = 1;
  strokes = arrowStrokes(field, settings);
  ASSERT_EQ(strokes.size(), 5u);
  expectPoint(strokes[1][0].position, {2 - 4.5f, 1, 1 - 4});
  expectPoint(strokes[1][1].position, {2 + 4.5f, 1, 1 + 4});
  // The colour changes along an arrow, with less green at the head than at the tail.
  EXPECT_LT(strokes[1][1].colour.y, strokes[1][0].colour.y);

  settings.VIEW = 'Y';
  // There are four rows, so the slice is corrected to 3 and written back into the settings.
  settings.zSlice = 100;
  strokes = arrowStrokes(field, settings);
  EXPECT_EQ(settings.zSlice, 3);
  ASSERT_EQ(strokes.size(), 3u);
  expectPoint(strokes[1][1].position, {2 + 4.5f, 3, 1 + 6});
  settings.VIEW = 'X';
  EXPECT_EQ(meshStrokes(field, settings).size(), 3u);
}

}  // namespace
