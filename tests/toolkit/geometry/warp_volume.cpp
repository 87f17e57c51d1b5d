/*
 * Writes small vector fields to a file, loads them as a WarpVolume and checks sampling,
 * derivatives, local rotations, conversion between places and displacements, and the extraction of
 * planes. A field must be on disk before it is loaded, which write() ensures by returning the file
 * name for the constructor. linear() has constant slopes, so the expected numbers follow from its
 * coefficients.
 */
#include "toolkit/geometry/warp_volume.h"

#include <memory>

#include "tests/support/points.h"
#include "tests/support/support.h"

namespace {

// Returns the vector to store at a voxel.
using VectorAt = std::function<Pt3d(const Pt3d &voxel)>;

class Fields : public testing::Test {
 protected:
  // Writes a field of 5 x 4 x 3 voxels, followed by an incomplete slice.
  const std::string &write(const VectorAt &vector) {
    std::vector<Pt3d> vectors;
    for (int z = 0; z < 3; z++)
      for (int y = 0; y < 4; y++)
        for (int x = 0; x < 5; x++) vectors.push_back(vector({float(x), float(y), float(z)}));
    // Three vectors are less than a slice of 20, so getZdim must still find 3 slices.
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
  // Slopes of the displacement, which is the stored place minus the voxel: x gives 1.5 - 1 = 0.5.
  // Slices are 2 apart, so y changes by -0.5 / 2 = -0.25 along z.
  const float slopes[] = {0.5f, 0.25f, 0, 0, 0, -0.25f, 0.125f, 0, 0.5f};
  float J[9], grid[9];
  ASSERT_EQ(field.JacobiGrid(1, 1, 1, J), 1);
  for (int i = 0; i < 9; i++) EXPECT_NEAR(J[i], slopes[i], 1e-5) << i;
  ASSERT_EQ(field.Jacobi(1, 1, 1, grid), 1);
  for (int i = 0; i < 9; i++) EXPECT_EQ(grid[i], J[i]);
  // The derivative is 0.25 at column 0, where it is halved, and 0.5 at column 1.
  ASSERT_EQ(field.Jacobi(0.5f, 1, 1, grid), 1);
  EXPECT_NEAR(grid[0], 0.375, 1e-5);
  ASSERT_EQ(field.JacobiGrid(1, 2, 0, J), 1);
  EXPECT_NEAR(J[8], 0.25, 1e-5);
  EXPECT_EQ(field.Jacobi(4, 1, 1, J), -1);
  ASSERT_EQ(field.JacobiGridHalfVoxel(1, 1, 1, J), 1);
  // Here the slopes are those of the place itself and per voxel, so 1.5 is not reduced by 1 and
  // -0.5 is not divided by the slice distance.
  EXPECT_NEAR(J[0], 1.5, 1e-5);
  EXPECT_NEAR(J[5], -0.5, 1e-5);
  EXPECT_EQ(field.JacobiGridHalfVoxel(0, 1, 1, J), -1);
}

TEST_F(Fields, tellTheLocalRotation) {
  const float angle = 0.3f;
  for (int axis : {0, 1, 2}) {
    // For axis 2 the place is x' = x - 0.3 y, a shear rather than a true rotation; the angle
    // expected from it is the whole slope of 0.3.
    const WarpVolume field(write([=](const Pt3d &p) {
                             return p - Pt3d{(axis == 2) * angle * p.y, (axis == 0) * angle * p.z,
                                             (axis == 1) * angle * p.x};
                           }),
                           5, 4, 1, 1, 1, 0);
    Matrix M, expected;
    ASSERT_EQ(field.JacobiRotationMatrix(1.5f, 1.25f, 1, M), 1);
    expected.loadIdentity();  // M acts on column vectors, rotateX on row vectors: hence -angle
    if (axis == 0) expected.rotateX(-angle);
    if (axis == 1) expected.rotateY(-angle);
    if (axis == 2) expected.rotateZ(-angle);
    for (int i = 0; i < 4; i++)
      for (int j = 0; j < 4; j++) EXPECT_NEAR(M.getValue(i, j), expected.getValue(i, j), 1e-5);
  }
}

TEST_F(Fields, turnPlacesIntoDisplacementsAndBack) {
  WarpVolume field(write(linear), 5, 4, 1, 1, 1, 1);
  const Pt3d v = linear({3, 2, 1});
  expectPoint(field.getVectorAt(3, 2, 1), {v.y, v.x, v.z});
  // The 1 swaps x and y back, and -1 subtracts the voxel's own place: (5, 1.5, 2.375) becomes (2,
  // -0.5, 1.375).
  field.reorganize(1, -1);
  expectPoint(field.getVectorAt(3, 2, 1), v - Pt3d{3, 2, 1});
  field.reorganize(0, 1);
  expectPoint(field.getVectorAt(3, 2, 1), v);
}

TEST_F(Fields, givePlanes) {
  const WarpVolume field(write([](const Pt3d &p) { return p; }), 5, 4, 1, 1, 1, 0);
  int k = 1;
  expectPoint(field.getZslice(k)[2 * 5 + 3], {3, 2, 1});
  // X and Y slices are arrays that the caller must delete. In an X slice z runs fastest, in a Y
  // slice x does.
  std::unique_ptr<Pt3d[]> plane(field.getXslice(k));
  expectPoint(plane[2 * 3 + 2], {1, 2, 2});
  plane.reset(field.getYslice(k));
  expectPoint(plane[2 * 5 + 3], {3, 1, 2});
  // An index out of range yields no plane and is clamped through the reference to the nearest
  // valid one.
  const struct { int asked, given; } cases[] = {{5, 4}, {-3, 0}};
  for (const auto &c : cases) {
    k = c.asked;
    EXPECT_EQ(field.getXslice(k), nullptr);
    EXPECT_EQ(k, c.given);
  }
}

}  // namespace
