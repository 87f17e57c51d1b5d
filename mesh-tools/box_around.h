// The box of voxels around a vertex, clipped to the volume.
#pragma once

#include <algorithm>
#include <cmath>

#include "lib/volume/volume.h"

// The indices from at - reach (truncated) to at + reach, clipped to an axis of n voxels. The range
// may be empty.
struct AxisRange {
  AxisRange(float at, float reach, int n)
      : first(std::max(0, int(at - reach))), last(std::min(n - 1, int(std::floor(at + reach)))) {}
  int size() const { return std::max(0, last - first + 1); }
  int first, last;
};

template <class T>
struct BoxAround {
  BoxAround(const Volume<T> &volume, const Fvector3d &p, int inSlice, int acrossSlices)
      : rows(p.x, inSlice, volume.rows()),
        columns(p.y, inSlice, volume.columns()),
        slices(p.z, acrossSlices, volume.slices()) {}
  AxisRange rows, columns, slices;
};
