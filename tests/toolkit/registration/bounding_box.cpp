/*
 * Marks two voxels, neither of them a corner of their box, so that each limit must be found per
 * axis: x is the row, y the column and z the slice.
 */
#include "toolkit/registration/bounding_box.h"

#include "tests/support/support.h"

TEST(BoundingBox, ReachesFromTheFirstToTheLastVoxel) {
  Volume<unsigned char> volume(12, 11, 10);
  volume[3][8][2] = volume[7][4][6] = 1;
  Ivector3d largest, smallest;
  testing::internal::CaptureStdout();
  FindBoundingBoxFromUCImg(volume, largest, smallest);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "bounding box: min(4,2,3) <-> max(8,6,7)");
  EXPECT_EQ(smallest.x + smallest.y + smallest.z, 9);
  EXPECT_EQ(largest.x + largest.y + largest.z, 21);
}
