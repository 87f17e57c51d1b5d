/*
 * Runs a raw float volume through the 8-bit export and the header writer, then checks the size,
 * spacing and voxels that are read from the resulting pair.
 */
#include "lib/image/image_files.h"
#include "tests/support/support.h"

// Converts a raw float volume to an image file that ITK can read.
TEST(AnalyzePair, IsReadWithTheRightSizeAndSpacing) {
  WorkingFolder folder;
  writeFile("time1_qmv_float.img",
            makeVolume<float>(6, 6, 5, [](int k, int i, int j) { return k * 36 + i * 6 + j; }));
  ASSERT_EQ(run("scaled-8bit-export", {"time1_qmv_float.img", "time1_qmv.img", "-d6,6"}).status, 0);
  ASSERT_EQ(
      run("analyze-header-write", {"time1_qmv.hdr", "-d6,6,5", "-r0.9375,0.9375,1.5", "-tCHAR"})
          .status,
      0);

  const auto image = readImage<itk::Image<float, 3>>("time1_qmv.hdr");
  const auto size = image->GetLargestPossibleRegion().GetSize();
  EXPECT_EQ(size[0], 6u);
  EXPECT_EQ(size[2], 5u);
  EXPECT_EQ(image->GetSpacing()[1], 0.9375);
  EXPECT_EQ(image->GetSpacing()[2], 1.5);
  // The input runs from 0 to 179 and is stretched to 0 to 255, then cut to whole numbers: 50
  // becomes 12750 / 179 = 71.
  for (int voxel : {0, 1, 50, 179})
    EXPECT_EQ(image->GetBufferPointer()[voxel], voxel * 255 / 179) << voxel;
}
