// Converts a series of volumes to bytes, with one intensity range for all.
#pragma once

#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

// Maps the range to 0 to 255.
template <class T>
Volume<unsigned char> seriesToBytes(const Volume<T> &volume, const ValueRange<T> &range) {
  const float min = range.min, width = range.max - range.min;
  return stretchToBytes(volume, [=](T voxel) {
    return truncateToVoxel<unsigned char>((voxel - min) / width * 255.0f);
  });
}
