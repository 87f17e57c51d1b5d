// Tests guide/landmarks.md: deforms a brain by landmarks and by its ventricles.
#include <cmath>

#include "tests/guide/pages.h"

TEST(Guide, DeformsABrainByLandmarksAndVentricles) {
  const Page page("guide/landmarks.md");
  expectFigures("distances.txt", {3.16, 0.73}, 0.01);
  expectFigures("overlaps.txt", {0.34, 0.075, 0.15}, 0.005);
  EXPECT_EQ(readText("landmarks.png").substr(1, 3), "PNG");

  // The field, in units of four voxels, must agree with the warped points.
  const auto field = readFile<float>("brain.vector_field_full_correspondence"),
             points = readFile<float>("others"), warped = readFile<float>("others.warped");
  ASSERT_GT(points.size(), 0u);
  for (size_t n = 0; n < points.size(); n += 3) {
    const size_t voxel = (points[n + 2] * 64 + points[n]) * 64 + points[n + 1];
    for (int axis = 0; axis < 3; axis++)
      EXPECT_NEAR(points[n + axis] + 4 * field[3 * voxel + axis], warped[n + axis], 0.001) << n;
  }
}
