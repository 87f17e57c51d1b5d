// Converts volumes to bytes.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "lib/volume/volume.h"

// The smallest and largest voxel of all included volumes. NaNs and infinite voxels are ignored.
template <class T>
struct ValueRange {
  using Limits = std::numeric_limits<T>;
  T min = Limits::has_infinity ? Limits::infinity() : Limits::max();
  T max = Limits::has_infinity ? -Limits::infinity() : Limits::lowest();

  void include(const Volume<T> &volume) {
    for (T voxel : volume) {
      if (std::isinf(voxel)) continue;
      min = voxel < min ? voxel : min;
      max = voxel > max ? voxel : max;
    }
  }
};

// Returns the volume with toByte applied to every voxel. Each program has its own arithmetic,
// because its results depend on where values are rounded to single precision and how they are
// converted to integers.
template <class T, class ToByte>
Volume<unsigned char> stretchToBytes(const Volume<T> &volume, ToByte toByte) {
  auto bytes = Volume<unsigned char>::like(volume);
  std::transform(volume.begin(), volume.end(), bytes.begin(), toByte);
  return bytes;
}
