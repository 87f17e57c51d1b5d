// The linear map of grey values, (v - shift) * scale, under which the histogram of one volume
// agrees best with that of another.
#pragma once

#include <array>
#include <string>

#include "lib/volume/volume.h"

// The shares of the 256 grey values.
using GreyShares = std::array<float, 256>;

// Empty bins between others get a mixture of their neighbours, the lower one perhaps filled itself.
void LinearlyInterpolateHistogram(GreyShares &h);

// Puts the greatest of n values in front of those that differ from it, then the greatest of these,
// and so on. Repeated values are dropped, and what stands last is left over.
void mysort(float *values, int n);

// Median over five bins, the third in descending order. With `dropped`, values equal to the
// greatest are taken once, so that smaller ones move up.
enum class EqualValues { kept, dropped };
void smooth_histogram_byMedianFilter(GreyShares &h, EqualValues equalValues = EqualValues::kept);

void Vector_Normalization(GreyShares &h);

// The shares of the grey values among the voxels that are not 0, made smooth. Ends the program when
// nothing is left of them, with the name that the volume has to the user.
GreyShares makeHistogram(const Volume<unsigned char> &volume, const std::string &name,
                         EqualValues equalValues);

float vector_distance(const GreyShares &a, const GreyShares &b);

// The histogram as the map changes it, and as its inverse does.
GreyShares vector_transform(const GreyShares &h, int shift, float scale);
GreyShares vector_InverseTransform(const GreyShares &h, int shift, float scale);

struct GreyMap {
  float scale = 0;
  int shift = 0;
  float distance = 1e8;  // stays when no map can be compared
};

// Tries the scales from 0.4 to below the maximal one, and shifts of up to 150 either way.
GreyMap findMap(const GreyShares &hA, const GreyShares &hB, float maximalScale);

// Voxels of 0 stay 0, and others do not fall below 1 by the limit alone.
void applyMap(Volume<unsigned char> &volume, const GreyMap &map);
