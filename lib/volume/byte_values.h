// Histogram and thresholding of byte volumes.
#pragma once

#include <algorithm>
#include <array>
#include <cstdio>

#include "lib/volume/volume.h"

using ValueCounts = std::array<long long, 256>;

inline ValueCounts countValues(const Volume<unsigned char> &volume) {
  // Neighbouring voxels often have the same value. With four separate counters, an addition does
  // not have to wait for the previous one.
  ValueCounts apart[4] = {};
  for (size_t i = 0; i < volume.size(); i++) apart[i % 4][volume.data()[i]]++;
  ValueCounts counts;
  for (int value = 0; value < 256; value++)
    counts[value] = apart[0][value] + apart[1][value] + apart[2][value] + apart[3][value];
  return counts;
}

// Returns a mask: 255 where the volume is above the threshold, otherwise 0.
inline Volume<unsigned char> ThresholdingInput3DImage(const Volume<unsigned char> &volume,
                                                      int threshold) {
  printf("\n\nBinarize 3D image. thresholding=%d\n\n", threshold);
  auto mask = Volume<unsigned char>::like(volume);
  std::transform(volume.begin(), volume.end(), mask.begin(),
                 [threshold](unsigned char voxel) { return voxel > threshold ? 255 : 0; });
  return mask;
}
