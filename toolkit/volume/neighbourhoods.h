// More tables of voxel offsets (lib/volume/neighbourhood.h): a series of balls, and a cube through
// several frames.
#pragma once

#include "lib/volume/neighbourhood.h"

// The balls of radius 1 to 10.
std::vector<std::vector<Fvector3d>> calculate_hood(const VoxelProportions &proportions = {});

// The offsets of a cube through several frames, the frame innermost; with a line about their
// number.
std::vector<Ivector4d> calculate_4D_hood(int size, const VoxelProportions &proportions = {},
                                         float frameProportion = 1);
