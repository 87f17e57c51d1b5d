// Attributes of a grey-level volume that tell how it is built around each voxel: how well the
// voxels of a window agree with those of the same window mirrored, or sampled more coarsely.
//
// Windows reach `radius` samples to each side; samples outside the volume take the nearest voxel
// inside. There is a feature volume for each spacing of the samples, 1, step, step^2 and so on, one
// fewer than the pyramid has levels; they are written to "Img_fea0", "Img_fea1" and so on.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume.h"

// Level 0 is the volume itself. Each further level has a `factor` times coarser grid, which fills
// only a corner of its volume.
using Pyramid = std::vector<Volume<unsigned char>>;
enum class Coarser { everyFewVoxels, blockMeans };
Pyramid DownSampleImg(const Volume<unsigned char> &volume, int levels, Coarser how, int factor);

void WriteInternalFeatures(const std::string &prefix, const Pyramid &features);

// Agreement with the mirrored window: 254 in a symmetric surrounding, 127 without any relation, 0
// in an antisymmetric one and in the background.
void InverseFeatures(const Pyramid &pyramid, int radius, int step);

// The following ones look at the slices 60 to 64 only.

// Agreement within the slice with the window at the next coarser spacing, by correlation.
void InternalFeatures(const Pyramid &pyramid, int radius, int step);

// The same by mutual information of 32 grey levels, to which the pyramid is reduced: with the
// mirrored window, and with the one at the next coarser spacing.
void MutualInf_ReverseFeatures(Pyramid &pyramid, int radius, int step);
void MutualInf_SelfFeatures(Pyramid &pyramid, int radius, int step);

// -p ln p for p = count / 60000.
float plnp(int count);
