/*
 * Moves the one voxel of label 150 by its vector and checks how it is shared out: slice 4 - 1.5 =
 * 2.5 gives 0.5 to each of slices 2 and 3, stored as 50.
 */
#include "toolkit/field/density_map.h"

#include "tests/support/support.h"

TEST(DensityMap, VoxelsMoveAsAWhole) {
  WorkingFolder folder;
  Volume<unsigned char> subject(5, 4, 6);
  Volume<Fvector3d> field(5, 4, 6);
  subject[4][1][2] = 150;
  subject[3][1][2] = 10;
  field[4][1][2] = {2, 0, -1.5f};
  EXPECT_EQ(runHere([&] { TESSALmap_DirectWay(subject, field, 150, "map"); }).out,
            "max=0.500000  min=0.000000\n");
  EXPECT_EQ(readFile<unsigned char>("map"),
            makeVolume<unsigned char>(5, 4, 6, [](int k, int i, int j) {
              return (k == 2 || k == 3) && i == 3 && j == 2 ? 50 : 0;
            }));
}
