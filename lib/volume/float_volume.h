// Volumes of floats.
#pragma once

#include <algorithm>
#include <cstdio>

#include "lib/volume/volume.h"

template <class T>
Volume<float> toFloats(const Volume<T> &image) {
  auto floats = Volume<float>::like(image);
  std::copy(image.begin(), image.end(), floats.begin());
  return floats;
}

// Scales the volume to 0 ... 1. If all voxels are equal, it is left unchanged.
inline void NormalizeFImg(Volume<float> &volume) {
  const auto [least, most] = std::minmax_element(volume.begin(), volume.end());
  const float minimum = *least, span = *most - *least;
  printf("maximum=%f   minimum=%f   span=%f\n", *most, minimum, span);
  if (span == 0) {
    puts("all zeros in normalization");
    return;
  }
  for (float &voxel : volume) voxel = (voxel - minimum) / span;
}
