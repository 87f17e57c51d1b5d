// The ball of voxels around a voxel, as the feature programs print and use it.
#pragma once

#include <cstdio>

#include "lib/program/fail.h"
#include "lib/volume/neighbourhood.h"

// The offsets in whole voxels. `side` is that of the slices.
inline std::vector<Ivector3d> ballOffsets(int radius, int side,
                                          const VoxelProportions &proportions = {}) {
  if (radius > side) fail("a ball of radius %d is larger than slices of side %d", radius, side);
  std::vector<Ivector3d> offsets;
  for (const Fvector3d &o : calculate_hood_special(radius, proportions))
    offsets.push_back({int(o.x), int(o.y), int(o.z)});
  printf("bubble_size=%d, pixelNumInBubble=%d\n", radius, int(offsets.size()));
  return offsets;
}
