/*
 * Builds tables of voxel offsets: ten balls through calculate_hood_special, and a scaled 4-D cube
 * in nested loops.
 */
#include "toolkit/volume/neighbourhoods.h"

#include <cstdio>

std::vector<std::vector<Fvector3d>> calculate_hood(const VoxelProportions &proportions) {
  std::vector<std::vector<Fvector3d>> tables;
  // The table for radius r ends up at index r - 1.
  for (int radius = 1; radius <= 10; radius++)
    tables.push_back(calculate_hood_special(radius, proportions));
  return tables;
}

std::vector<Ivector4d> calculate_4D_hood(int size, const VoxelProportions &proportions,
                                         float frameProportion) {
  // Sizes 4 and 5 both give 2, so 5 steps per axis and 625 entries. Offsets that coincide after
  // truncation all stay in the table.
  const int half = size / 2;
  std::vector<Ivector4d> table;
  for (int x = -half; x <= half; x++)
    for (int y = -half; y <= half; y++)
      for (int z = -half; z <= half; z++)
        for (int t = -half; t <= half; t++)
          table.push_back({truncated(x / proportions.x), truncated(y / proportions.y),
                           truncated(z / proportions.z), truncated(t / frameProportion)});
  printf("total %d in the 4D hood, with HoodSize=%d!\n", int(table.size()), size);
  return table;
}
