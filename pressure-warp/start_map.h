// The grid points' positions before the relaxation: along each axis, the bounding box of the source
// landmarks is fitted to that of the target landmarks.
#pragma once

#include <vector>

#include "pressure-warp/landmarks.h"

// A bounding box, in grid units.
struct Box {
  Fvector3d low, high;
};

struct StartMap {
  Box source, target;
  float sliceScale;
  std::vector<float> rows, columns, slices;

  Fvector3d operator()(int slice, int row, int column) const {
    return {rows[row], columns[column], slices[slice]};
  }
};

// With -b 0, all grid points start without a displacement.
StartMap makeStartMap(const Settings &settings, const std::vector<Landmark> &landmarks);
void printStartMap(const Settings &settings, const StartMap &map);
