// Volumes in which every slice has one intensity, to test how features measure symmetry.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "registration/intensity-pair/internal_structure.h"
#include "tests/support/support.h"

enum class Slabs { flat, ramp, ridge, nothing };

// The volumes contain slices 60 to 64, the only ones for which some features are computed.
inline Pyramid pyramidOf(Slabs slabs) {
  Volume<unsigned char> volume(9, 8, 70);
  for (int k = 0; k < 70; k++) {
    const int greys[] = {100, 3 * k, 200 - 9 * std::abs(k - 62) % 200, 0};
    std::fill(volume[k][0], volume[k][0] + 72, greys[int(slabs)]);
  }
  return DownSampleImg(volume, 3, Coarser::everyFewVoxels, 2);
}

inline int middle(const char *feature) {
  return readFile<unsigned char>(feature)[62 * 72 + 4 * 8 + 4];
}
