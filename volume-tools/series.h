// Numbered files that become bytes with one range for all of them.
#pragma once

#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

// The range of a series is one of whole numbers: a largest value of 2.6 counts as 2.
template <class T>
ValueRange<int> wholeNumbers(const ValueRange<T> &range) {
  return {limitToVoxel<int>(range.min), limitToVoxel<int>(range.max)};
}

// Voxels outside the range, such as that of 2.6, wrap around.
template <class T>
Volume<unsigned char> seriesToBytes(const Volume<T> &volume, const ValueRange<int> &range) {
  const float min = range.min, width = (long long)range.max - range.min;
  return stretchToBytes(volume, [=](T voxel) {
    return truncateToVoxel<unsigned char>((voxel - min) / width * 255.0f);
  });
}
