// Measures how symmetric a grey-level volume is around each voxel: compares a window of samples
// with its mirror image about the voxel.
//
// Windows extend `radius` samples in each direction. Samples outside the volume are replaced by the
// nearest voxel inside. There is one feature volume per sample spacing (1, step, step^2 and so on),
// one fewer than the pyramid has levels. They are written to Img_fea0, Img_fea1 and so on.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/volume.h"

// Level 0 is the volume itself. The grid of each further level is `factor` times coarser. All
// levels are stored in volumes of the same size, so coarser levels fill only a corner.
using Pyramid = std::vector<Volume<unsigned char>>;
enum class Coarser { everyFewVoxels, blockMeans };
Pyramid DownSampleImg(const Volume<unsigned char> &volume, int levels, Coarser how, int factor);

// Computes and writes the feature volumes. 254 means that the neighbourhood is symmetric, 127 that
// it has no correlation with its mirror image, and 0 that it is antisymmetric or contains only
// zeros.
void InverseFeatures(const Pyramid &pyramid, int radius, int step);

// Steps of InverseFeatures that are also used for the features in toolkit/.
int power(int base, int exponent);
void printGlobalMeans(const Pyramid &pyramid);
Pyramid emptyFeatures(const Pyramid &pyramid);
void WriteInternalFeatures(const std::string &prefix, const Pyramid &features);
