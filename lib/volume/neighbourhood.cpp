/*
 * Builds tables of voxel offsets around a centre, either as a ball with fractional offsets or as a
 * cube converted to whole voxels by a function the caller can choose. The order of the cube's
 * table matters: forEachNeighbour skips entry 0 as the centre.
 */
#include "lib/volume/neighbourhood.h"

#include <cstdio>

#include "lib/program/fail.h"

std::vector<Fvector3d> calculate_hood_special(int radius, const VoxelProportions &proportions) {
  std::vector<Fvector3d> table;
  // The radius is tested before the division, so unequal proportions turn the ball into an
  // ellipsoid. Radius 1 gives 7 offsets.
  for (int x = -radius; x <= radius; x++)
    for (int y = -radius; y <= radius; y++)
      for (int z = -radius; z <= radius; z++)
        if (x * x + y * y + z * z <= radius * radius)
          table.push_back({x / proportions.x, y / proportions.y, z / proportions.z});
  return table;
}

std::vector<Ivector3d> offsetsByShell(int side, const VoxelProportions &proportions,
                                      int (*wholeVoxels)(float offset)) {
  // Half 644 means 1289 offsets per axis and 2,141,700,569 in all, just below the int limit of
  // 2,147,483,647; half 645 would exceed it.
  const int half = side / 2;
  // The number of offsets must fit into an int. Even much smaller searches would take too long.
  if (half > 644) fail("a search area of %d voxels along each axis is too large", side);
  std::vector<Ivector3d> table;
  table.reserve(size_t(2 * half + 1) * (2 * half + 1) * (2 * half + 1));
  auto append = [&](int x, int y, int z) {
    table.push_back({wholeVoxels(x / proportions.x), wholeVoxels(y / proportions.y),
                     wholeVoxels(z / proportions.z)});
  };
  append(0, 0, 0);
  for (int s = 1; s <= half; s++) {
    // The later faces leave out the edges already covered, so each position occurs once: for s =
    // 1, 18 + 6 + 2 = 26.
    for (int z : {-s, s})
      for (int x = -s; x <= s; x++)
        for (int y = -s; y <= s; y++) append(x, y, z);
    for (int x : {-s, s})
      for (int z = -s + 1; z < s; z++)
        for (int y = -s; y <= s; y++) append(x, y, z);
    for (int y : {-s, s})
      for (int z = -s + 1; z < s; z++)
        for (int x = -s + 1; x < s; x++) append(x, y, z);
  }
  return table;
}

std::vector<Ivector3d> calculate_hood_byIncreasingRadius(int side,
                                                         const VoxelProportions &proportions) {
  std::vector<Ivector3d> table = offsetsByShell(side, proportions);
  printf("total %d in the search area!\n", int(table.size()));
  return table;
}
