// Where the grid points begin: every axis is mapped so that the box around the source landmarks
// goes to the box around the target landmarks.
#pragma once

#include <vector>

#include "pressure-warp/landmarks.h"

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

// Without the boundary option every grid point begins at its own place.
StartMap makeStartMap(const Settings &settings, const std::vector<Landmark> &landmarks);
void printStartMap(const Settings &settings, const StartMap &map);
