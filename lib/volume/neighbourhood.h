// Tables of voxel offsets around a voxel: x along rows, y along columns, z along slices.
//
// Each offset is divided by the voxel proportion of its axis, so that a neighbourhood is round in
// millimetres on a grid with thicker slices. Offsets then repeat; none is left out.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

struct VoxelProportions {
  float x = 1, y = 1, z = 1;
};

// The offsets within a ball, fractions included, ordered by x, then y, then z.
std::vector<Fvector3d> calculate_hood_special(int radius, const VoxelProportions &proportions = {});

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

// Calls use(voxel) for the neighbours that lie in the volume, in the order of such a table, and
// returns how many there are. The table's first entry, the voxel itself, is passed over.
template <class Grid, class Use>
int forEachNeighbour(Grid &volume, const std::vector<Ivector3d> &offsets, int slice, int row,
                     int column, Use use) {
  int count = 0;
  for (size_t n = 1; n < offsets.size(); n++) {
    const Ivector3d &o = offsets[n];
    if (!volume.contains(slice + o.z, row + o.x, column + o.y)) continue;
    use(volume[slice + o.z][row + o.x][column + o.y]);
    count++;
  }
  return count;
}
