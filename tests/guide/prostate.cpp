// Tests guide/prostate.md: segments a prostate by means of atlases.
#include "lib/image/float_image.h"
#include "tests/guide/pages.h"

TEST(Guide, SegmentsAProstateByAtlasVoting) {
  const Page page("guide/prostate.md");

  // The values of 1 - Dice given on the page.
  expectFigures("overlaps.txt", {0.06, 0.22, 0.03, 0.34, 0.02}, 0.005);
  // The result has the voxel size of the patient's scan.
  EXPECT_EQ(readFloatImage<3>("probability.nii.gz").spacing,
            readFloatImage<3>("patient.nii.gz").spacing);
  EXPECT_TRUE(exists("prostate.png"));
}
