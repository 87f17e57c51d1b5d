// Converts a series of volumes to bytes, with one intensity range for all.
#pragma once

#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

// Truncates the limits of the range to integers: a maximum of 2.6 becomes 2.
template <class T>
ValueRange<int> wholeNumbers(const ValueRange<T> &range) {
  return {limitToVoxel<int>(range.min), limitToVoxel<int>(range.max)};
}

// Maps the range to 0 to 255. Results outside these limits wrap around. This can also happen to a
// minimum or maximum that was truncated.
template <class T>
Volume<unsigned char> seriesToBytes(const Volume<T> &volume, const ValueRange<int> &range) {
  const float min = range.min, width = (long long)range.max - range.min;
  return stretchToBytes(volume, [=](T voxel) {
    return truncateToVoxel<unsigned char>((voxel - min) / width * 255.0f);
  });
}
