#include "toolkit/field/smoothing.h"

#include "lib/volume/volume_files.h"
#include "tests/support/support.h"

// Vectors are smoothed in place, so the value that leaves the running sum is not the one that was
// added. The expected values take this into account.
TEST(FieldSmoothing, ByRunningMeansAlongEachAxis) {
  const float left = 0.9f - 1 / 12.0f;
  const std::vector<float> expected = {
      0, 1 / 10.0f, 1 / 12.0f, 1 / 14.0f, 4 / 7.0f, 0.9f / 14, left / 12, (left - 1 / 14.0f) / 10,
      0};  // clamped: the last vector must not point out of the volume
  WorkingFolder folder;
  for (int axis : {0, 1, 2}) {
    const auto along = [=](Fvector3d &v) -> float & {
      return axis == 0 ? v.x : axis == 1 ? v.y : v.z;
    };
    const Outcome outcome = runHere([&] {
      Volume<Fvector3d> field(axis == 0 ? 9 : 1, axis == 1 ? 9 : 1, axis == 2 ? 9 : 1);
      along(field.data()[4]) = 1;
      SmoothDeformationField_FastImplementation(field);
      WriteImg("smoothed", field);
    });
    EXPECT_EQ(outcome.out, "smoothing ...\nEnd\n");
    auto smoothed = readFile<Fvector3d>("smoothed");
    ASSERT_EQ(smoothed.size(), 9u);
    for (int n = 0; n < 9; n++) EXPECT_NEAR(along(smoothed[n]), expected[n], 1e-6) << axis << n;
  }
}

TEST(FieldSmoothing, WithinTissuesAndOnAFinerGrid) {
  const auto x = [](const Volume<Fvector3d> &field) {
    std::vector<float> values;
    for (const Fvector3d &v : field) values.push_back(v.x);
    return values;
  };
  const auto line = [](std::initializer_list<float> values) {
    Volume<Fvector3d> field(int(values.size()), 1, 1);
    Fvector3d *v = field.data();
    for (const float value : values) *v++ = {value, 0, 0};
    return field;
  };
  WorkingFolder folder;
  const Outcome outcome = runHere([&] {
    // Displacements along a line of nine rows. None of them points out of the volume.
    Volume<unsigned char> labels(9, 1, 1);
    std::fill(labels.begin(), labels.end(), 250);
    Volume<Fvector3d> field = line({0, 0, 0, 0, 2, 0, 0, 0, 0});
    smoothWithinTissues(labels, field, 1, 0.5f, false);
    EXPECT_EQ(x(field), (std::vector<float>{0, 0, 0, 0.5f, 1, 0.5f, 0, 0, 0}));
    field = line({0, 0, 0, 0, 2, 0, 0, 0, 0});
    smoothWithinTissuesAlongAxes(labels, field, 1, false);
    EXPECT_EQ(x(field), (std::vector<float>{0, 0, 0, 0.5f, 1, 0.375f, 0.125f, 0.03125f, 0}));

    // A voxel on a flat boundary has 9 neighbours in the other tissue, and a voxel in a corner has
    // more. Only the corner voxels are marked as edges.
    labels = Volume<unsigned char>(5, 6, 7);
    const auto corner = makeVolume<unsigned char>(
        5, 6, 7, [](int, int i, int j) { return j > 2 || i < 2 ? 250 : 150; });
    std::copy(corner.begin(), corner.end(), labels.begin());
    field = Volume<Fvector3d>(5, 6, 7);
    smoothWithinTissues(labels, field, 1, 0.5f, false);
    EXPECT_EQ(std::vector<unsigned char>(labels.begin(), labels.end()),
              makeVolume<unsigned char>(5, 6, 7, [](int k, int i, int j) {
                return k > 0 && k < 6 && i == 2 && j == 2 ? 100 : 0;
              }));
    exit(testing::Test::HasFailure());
  });
  EXPECT_EQ(outcome.status, 0) << outcome.out;

  Volume<Fvector3d> field(2, 2, 2);
  field[0][0][0].x = 8;
  EXPECT_EQ(x(UpsampleDeformationField(field, 2)),
            makeVolume<float>(4, 4, 4, [](int k, int i, int j) {
              return k < 2 && i < 2 && j < 2 ? 8 / float((k + 1) * (i + 1) * (j + 1)) : 0;
            }));
}
