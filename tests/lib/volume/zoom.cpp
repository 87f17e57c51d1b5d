/*
 * Checks resampling around a chosen centre: index i of the result reads position centre + (i -
 * middle) / scale, truncated towards 0, and voxels whose source lies outside become 0.
 */
#include "lib/volume/zoom.h"

#include "tests/support/support.h"

TEST(Zoom, MovesTheCentreToTheMiddle) {
  const struct {
    Fvector3d center;
    float inSlices, acrossSlices;
    std::vector<int> rows, columns, slices;  // index of the source voxel; -1: outside
  } cases[] = {
      {{2, 2, 1}, 1, 1, {0, 1, 2, 3}, {0, 1, 2, 3}, {0, 1}},
      {{1, 3, 0}, 1, 1, {-1, 0, 1, 2}, {1, 2, 3, -1}, {-1, 0}},
      {{2, 1.5, 1}, 2, 4, {1, 1, 2, 2}, {0, 1, 1, 2}, {0, 1}},
      // Positions between -1 and 0 belong to the first voxel.
      {{1.25, 2, 1}, 1, 1, {0, 0, 1, 2}, {0, 1, 2, 3}, {0, 1}},
  };
  Volume<unsigned char> volume(4, 4, 2);
  // Values start at 1, so no source voxel can pass for the 0 outside.
  for (size_t i = 0; i < volume.size(); i++) volume.data()[i] = i + 1;
  for (const auto &c : cases) {
    // For centre 1.5 and scale 2, columns 0 to 3 read positions 0.5, 1, 1.5 and 2, hence 0, 1, 1
    // and 2.
    const auto result = Scale3DImageByResampling(volume, c.center, c.inSlices, c.acrossSlices);
    for (int k = 0; k < 2; k++)
      for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) {
          const int slice = c.slices[k], row = c.rows[i], column = c.columns[j];
          const bool inside = slice >= 0 && row >= 0 && column >= 0;
          EXPECT_EQ(result[k][i][j], inside ? volume[slice][row][column] : 0)
              << k << ' ' << i << ' ' << j;
        }
  }
}
