// The older search: displacements are tried in raster order, and early in a run the field keeps
// little of its difference from the affine map.
#pragma once

#include <cmath>

#include "registration/engine/matching.h"

template <class Program>
struct RasterSearch : Program {
  Candidates candidates(int reach, int increment) const {
    return candidatesInRaster(reach, increment);
  }
  float localShare(float ratio) const {
    return 0.25 + 0.65 * std::exp(-(ratio - 1.0) * (ratio - 1.0) / (2 * 0.25 * 0.25));
  }
};
