// More attributes like those in registration/intensity-pair/internal_structure.h, written to files
// with the same names. Only slices 60 to 64 are processed; all others are 0.
#pragma once

#include "registration/intensity-pair/internal_structure.h"

// Correlation of the 2-D window around each voxel with the window at the next coarser spacing.
void InternalFeatures(const Pyramid &pyramid, int radius, int step);

// Mutual information of the 3-D window around each voxel with its mirror image (Reverse), or with
// the window at the next coarser spacing (Self). Both functions reduce the pyramid to 32 grey
// levels.
void MutualInf_ReverseFeatures(Pyramid &pyramid, int radius, int step);
void MutualInf_SelfFeatures(Pyramid &pyramid, int radius, int step);
