// Attributes of a grey-level volume that tell how it is built around each voxel: how well the
// voxels of a window agree with those of the same window mirrored.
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

// Agreement with the mirrored window: 254 in a symmetric surrounding, 127 without any relation, 0
// in an antisymmetric one and in the background.
void InverseFeatures(const Pyramid &pyramid, int radius, int step);

// What such features are made of.
int power(int base, int exponent);
void printGlobalMeans(const Pyramid &pyramid);
Pyramid emptyFeatures(const Pyramid &pyramid);
void WriteInternalFeatures(const std::string &prefix, const Pyramid &features);
