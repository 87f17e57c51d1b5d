// More attributes like those in registration/intensity-pair/internal_structure.h. Only the slices
// 60 to 64 are processed.
#pragma once

#include "registration/intensity-pair/internal_structure.h"

// Correlation of the window around each voxel, within its slice, with the window at the next
// coarser spacing.
void InternalFeatures(const Pyramid &pyramid, int radius, int step);

// Mutual information of the 3-D window around each voxel with its mirror image, and with the window
// at the next coarser spacing. The pyramid is reduced to 32 grey levels in place.
void MutualInf_ReverseFeatures(Pyramid &pyramid, int radius, int step);
void MutualInf_SelfFeatures(Pyramid &pyramid, int radius, int step);
