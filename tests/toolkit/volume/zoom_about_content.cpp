/*
 * Checks magnification about the centre on a linear ramp, where interpolated values are easily
 * computed by hand.
 */
#include "toolkit/volume/zoom_about_content.h"

#include "tests/support/support.h"

TEST(ZoomAboutContent, InterpolatesBetweenVoxels) {
  WorkingFolder folder;
  constexpr int side = 16, slices = 12;
  writeFile("in", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return 20 + 4 * k + 2 * i + j;
            }));
  const Outcome outcome =
      runHere([] { Scale3DImageByLinearInterpolation("in", "out", side, side, 2); });
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  const auto result = readFile<unsigned char>("out");
  // The centre (7.5, 7.5, 5.5) moves to (8, 8, 6).
  EXPECT_EQ(result[(6 * side + 9) * side + 8], 65);    // 20 + 4 * 5.5 + 2 * 8 + 7.5
  // Slice 10 is 4 beyond the new centre but samples only 1 beyond the old one, at 6.5. The sum of
  // 70.5 is truncated.
  EXPECT_EQ(result[(10 * side + 9) * side + 10], 70);  // 20 + 4 * 6.5 + 2 * 8 + 8.5
}
