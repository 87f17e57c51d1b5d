/*
 * Checks the bounding box and the centroid of the voxels strictly above a threshold, where x
 * counts rows, y columns and z slices, and each voxel weighs the same whatever its value.
 */
#include "lib/volume/extent.h"

#include "tests/support/support.h"

TEST(Extent, ContainsTheVoxelsAboveTheThreshold) {
  Volume<unsigned char> volume(6, 8, 5);
  volume[1][4][2] = 200;
  volume[3][2][6] = 11;
  volume[4][5][7] = 10;

  const Extent extent = contentExtent(volume, 10, 1000, -1000);
  EXPECT_EQ(extent.min.x, 2);
  EXPECT_EQ(extent.min.y, 2);
  EXPECT_EQ(extent.min.z, 1);
  EXPECT_EQ(extent.max.x, 4);
  EXPECT_EQ(extent.max.y, 6);
  EXPECT_EQ(extent.max.z, 3);
  const Centroid centroid = contentCentroid(volume, 10);
  EXPECT_EQ(centroid.weight, 2);
  EXPECT_EQ(centroid.mean().x, 3);
  EXPECT_EQ(centroid.mean().y, 4);
  EXPECT_EQ(centroid.mean().z, 2);

  // No voxel is above 255, so the two start values come back unchanged.
  const Extent none = contentExtent(volume, 255, 1000, -1000);
  EXPECT_EQ(none.min.y, 1000);
  EXPECT_EQ(none.max.z, -1000);
  EXPECT_TRUE(contentCentroid(volume, 255).empty());
}

TEST(Extent, CentroidsOfLargeObjectsAreExact) {
  // These 27270600 voxels exceed 2^24, beyond which a float can no longer count in steps of one.
  Volume<unsigned char> volume(300, 301, 302);
  std::fill(volume.begin(), volume.end(), 255);
  const Fvector3d centre = contentCentroid(volume, 10).mean();
  EXPECT_EQ(centre.x, 149.5f);
  EXPECT_EQ(centre.y, 150);
  EXPECT_EQ(centre.z, 150.5f);
}
