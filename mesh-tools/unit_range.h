// Rescales values to the range 0 to 1.
#pragma once

#include <algorithm>
#include <cstdio>
#include <vector>

// Maps the minimum to 0 and the maximum to 1, and prints both. The minimum is at most `highest`,
// the maximum at least 0. If they are equal, all values become 1.
inline void stretchToUnitRange(std::vector<float> &values, float highest) {
  float min = highest, max = 0;
  for (float value : values) {
    min = std::min(min, value);
    max = std::max(max, value);
  }
  printf("boundary: min=%f max=%f\n", min, max);
  for (float &value : values) value = max == min ? 1 : (value - min) / (max - min);
}
