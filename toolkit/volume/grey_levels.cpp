/*
 * Maps values linearly to inverted grey levels; the 2-D form passes its rows on as one array.
 */
#include "toolkit/volume/grey_levels.h"

#include <algorithm>

void scaleColor1d(float *out, float *values, int n) {
  float max = 1e-20f, min = 1e20f;
  for (int i = 0; i < n; i++) {
    max = std::max(max, values[i]);
    min = std::min(min, values[i]);
  }
  for (int i = 0; i < n; i++) {
    values[i] -= min;
    out[i] = max == min ? 1 : 1 - values[i] / (max - min);
  }
}

void scaleColor2d(float **out, float **values, int rows, int columns) {
  // The rows must therefore be contiguous in memory, in both arrays.
  if (rows > 0) scaleColor1d(out[0], values[0], rows * columns);
}
