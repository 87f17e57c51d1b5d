// Finds the linear intensity map, (v - shift) * scale, that best matches the histogram of one
// volume to that of another.
#pragma once

#include <array>
#include <string>

#include "lib/volume/volume.h"

// A histogram: the fraction of voxels with each of the 256 intensities.
using GreyShares = std::array<float, 256>;

// Fills the empty bins between other bins, from low to high. Each is interpolated between the bin
// before it, which may just have been filled, and the next bin that is not empty.
void LinearlyInterpolateHistogram(GreyShares &h);

// Sorts n values in descending order and removes some of the duplicates. Leftover values are sorted
// in again at the end, so duplicates can remain: 1 5 5 2 2 becomes 5 2 2 2 1.
void mysort(float *values, int n);

// Median filter over five bins. With `dropped`, the result is the third value in the order of
// mysort() instead.
enum class EqualValues { kept, dropped };
void smooth_histogram_byMedianFilter(GreyShares &h, EqualValues equalValues = EqualValues::kept);

void Vector_Normalization(GreyShares &h);

// Returns the smoothed histogram of all voxels that are not 0. If it is empty, the program ends
// with a message that contains `name`.
GreyShares makeHistogram(const Volume<unsigned char> &volume, const std::string &name,
                         EqualValues equalValues);

float vector_distance(const GreyShares &a, const GreyShares &b);

// Return a histogram whose bin v comes from bin (v - shift) * scale of `h` or, with the inverse
// map, from bin v / scale + shift.
GreyShares vector_transform(const GreyShares &h, int shift, float scale);
GreyShares vector_InverseTransform(const GreyShares &h, int shift, float scale);

struct GreyMap {
  float scale = 0;
  int shift = 0;
  float distance = 1e8;  // stays 1e8 if no map could be compared
};

// Finds the map from the intensities of hA to those of hB. Tries all scales from 0.4 to just below
// `maximalScale` in steps of 0.01, and all shifts from -150 to 149.
GreyMap findMap(const GreyShares &hA, const GreyShares &hB, float maximalScale);

// Applies the map to all voxels except those of value 0. Negative results become 1, and results
// above 255 become 255.
void applyMap(Volume<unsigned char> &volume, const GreyMap &map);
