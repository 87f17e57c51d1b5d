// Normalises intensities, so that images of different brightness can be compared.
#pragma once

#include "lib/volume/volume.h"

// Replaces every non-zero voxel with (value - mean) / standard deviation. The mean and the standard
// deviation are those of the 11 x 11 x 11 voxels around it. Border voxels are repeated outside the
// volume.
Volume<float> NormalizedIntensityImage(const Volume<unsigned char> &image);
