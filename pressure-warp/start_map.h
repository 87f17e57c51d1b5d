// The grid points' positions before the relaxation. They are derived from the bounding boxes of the
// source and target landmarks. Across slices, the source box is scaled to the target box. Within
// slices, the grid's first and last rows and columns move as far as the sides of the box.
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

// Computes the start positions. With -b 0, they are the grid points' own positions.
StartMap makeStartMap(const Settings &settings, const std::vector<Landmark> &landmarks);
void printStartMap(const Settings &settings, const StartMap &map);
