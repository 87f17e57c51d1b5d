/*
 * Checks on small volumes with known greys that the symmetry features tell symmetrical slices from
 * a ramp and that coarser levels are sampled or averaged correctly.
 */
#include "registration/intensity-pair/internal_structure.h"

#include "tests/registration/intensity-pair/slabs.h"

TEST(InternalStructure, FeaturesMeasureSymmetry) {
  WorkingFolder folder;
  const struct {
    Slabs slabs;
    int inverse;
  } cases[] = {{Slabs::flat, 254}, {Slabs::ramp, 0}, {Slabs::ridge, 254}, {Slabs::nothing, 0}};
  for (const auto &c : cases) {
    InverseFeatures(pyramidOf(c.slabs), 3, 2);
    EXPECT_EQ(middle("Img_fea0"), c.inverse);
    EXPECT_EQ(middle("Img_fea1"), c.inverse);
    EXPECT_FALSE(exists("Img_fea2"));
  }
}

TEST(InternalStructure, CoarserLevelsIgnorePartialBlocks) {
  Volume<unsigned char> volume(5, 5, 4);
  for (int k = 0; k < 4; k++)
    for (int i = 0; i < 5; i++)
      for (int j = 0; j < 5; j++) volume[k][i][j] = 30 * k + 4 * i + j * j;
  const auto taken = DownSampleImg(volume, 3, Coarser::everyFewVoxels, 2),
             means = DownSampleImg(volume, 3, Coarser::blockMeans, 2);
  // Slice 2, row 0 and column 2 are taken: 60 + 0 + 4.
  EXPECT_EQ(taken[1][1][0][1], 64);
  EXPECT_EQ(means[1][1][0][1], 83);  // 75 + 2 + 6.5: means over slices, rows and columns
  EXPECT_EQ(means[2][0][0][0], 54);
  // Column 2 would need the columns 4 and 5, but the volume ends at 4, so the block stays 0.
  EXPECT_EQ(means[1][1][1][2], 0);
  EXPECT_EQ(means[1][2][0][0], 0);
}
