// Tables of voxel offsets around a voxel: x along rows, y along columns, z along slices.
//
// Each offset is divided by the voxel proportion of its axis, so that a neighbourhood is round in
// millimetres on a grid with thicker slices. Offsets then repeat; none is left out.
#pragma once

#include <vector>

#include "libvolume/vectors.h"

struct VoxelProportions {
  float x = 1, y = 1, z = 1;
};

// The offsets within a ball, fractions included, ordered by x, then y, then z.
std::vector<Fvector3d> calculate_hood_special(int radius, const VoxelProportions &proportions = {});

// The balls of radius 1 to 10.
std::vector<std::vector<Fvector3d>> calculate_hood(const VoxelProportions &proportions = {});

inline int truncated(float offset) {
  return int(offset);
}

// The offsets of a cube in whole voxels, centre first and then shell by shell; a cube of
// even side n is that of side n + 1. Entries 1 to 26 are a voxel's neighbours. The table's start is
// the table of a smaller cube.
std::vector<Ivector3d> offsetsByShell(int side, const VoxelProportions &proportions = {},
                                      int (*wholeVoxels)(float offset) = truncated);

// The same with a line about the table's length.
std::vector<Ivector3d> calculate_hood_byIncreasingRadius(int side,
                                                         const VoxelProportions &proportions = {});
