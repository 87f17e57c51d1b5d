// Derivatives of a volume along each axis.
#pragma once

#include <array>

#include "lib/volume/volume.h"

struct AxisEdges {
  std::array<Volume<float>, 3> along;  // with increasing row, column and slice index
  int margin;                          // width of the border in which the response is 0
};

// For each axis, smooths the volume along this axis only, then applies the derivative filter
// `derivatives` times. Prints its progress; with `showsRows`, also for each derivative.
AxisEdges findAxisEdges(const Volume<unsigned char> &volume, float sigma, int derivatives,
                        bool showsRows);
