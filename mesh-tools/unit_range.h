// Values of vertices as shares of their range.
#pragma once

#include <algorithm>
#include <cstdio>
#include <vector>

// 0 belongs to the range, and so does `highest` when all values lie above it. Equal values
// become 1.
inline void stretchToUnitRange(std::vector<float> &values, float highest) {
  float min = highest, max = 0;
  for (float value : values) {
    min = std::min(min, value);
    max = std::max(max, value);
  }
  printf("boundary: min=%f max=%f\n", min, max);
  for (float &value : values) value = max == min ? 1 : (value - min) / (max - min);
}
