// More tables of voxel offsets (see lib/volume/neighbourhood.h): a series of balls, and a cube in
// space and time.
#pragma once

#include "lib/volume/neighbourhood.h"

// Returns the offsets in balls of radius 1 to 10, one table per radius.
std::vector<std::vector<Fvector3d>> calculate_hood(const VoxelProportions &proportions = {});

// Offsets (row, column, slice, frame) of a 4-D cube that extends `size` / 2 steps to each side; the
// frame varies fastest. They are divided by the proportions and truncated. Prints their number.
std::vector<Ivector4d> calculate_4D_hood(int size, const VoxelProportions &proportions = {},
                                         float frameProportion = 1);
