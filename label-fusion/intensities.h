// Grey values that compare between images of unlike brightness.
#pragma once

#include "lib/volume/volume.h"

// Every voxel that is not 0 as its distance from the mean of the 11 x 11 x 11 voxels around it, in
// standard deviations. Border voxels repeat outside the volume.
Volume<float> NormalizedIntensityImage(const Volume<unsigned char> &image);
