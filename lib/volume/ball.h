// The ball-shaped neighbourhood from which programs compute the features of a voxel.
#pragma once

#include <cstdio>

#include "lib/program/fail.h"
#include "lib/volume/neighbourhood.h"

// Returns the offsets of the ball, truncated to integers, and prints their number. `side` is the
// width of the slices in voxels; a larger radius ends the program.
inline std::vector<Ivector3d> ballOffsets(int radius, int side,
                                          const VoxelProportions &proportions = {}) {
  if (radius > side)
    fail("a ball with a radius of %d voxels is too large for slices with a width of %d", radius,
         side);
  std::vector<Ivector3d> offsets;
  for (const Fvector3d &o : calculate_hood_special(radius, proportions))
    offsets.push_back({int(o.x), int(o.y), int(o.z)});
  printf("bubble_size=%d, pixelNumInBubble=%d\n", radius, int(offsets.size()));
  return offsets;
}
