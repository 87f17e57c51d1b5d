// Grey values of the atlases brought closer to those of the target.
#pragma once

#include "lib/volume/volume.h"

// Maps the source's grey values so that its histogram matches that of the reference.
void matchHistogram(Volume<unsigned char> &source, const Volume<unsigned char> &reference);

// Every voxel that is not 0 as its distance from the mean of the 11 x 11 x 11 voxels around it, in
// standard deviations. Border voxels repeat outside the volume.
Volume<float> NormalizedIntensityImage(const Volume<unsigned char> &image);
