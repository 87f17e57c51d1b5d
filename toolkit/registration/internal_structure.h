// Further attributes like those of registration/intensity-pair/internal_structure.h. They look at
// the slices 60 to 64 only.
#pragma once

#include "registration/intensity-pair/internal_structure.h"

// Agreement within the slice with the window at the next coarser spacing, by correlation.
void InternalFeatures(const Pyramid &pyramid, int radius, int step);

// The same by mutual information of 32 grey levels, to which the pyramid is reduced: with the
// mirrored window, and with the one at the next coarser spacing.
void MutualInf_ReverseFeatures(Pyramid &pyramid, int radius, int step);
void MutualInf_SelfFeatures(Pyramid &pyramid, int radius, int step);
