// Rescales values to the range 0 to 1.
#pragma once

#include <algorithm>
#include <cstdio>
#include <vector>

// Maps the minimum to 0 and the maximum to 1, and prints both. A minimum above `highest` is treated
// as `highest`, and a maximum below 0 as 0. If minimum and maximum are equal, all values become 1.
inline void stretchToUnitRange(std::vector<float> &values, float highest) {
  float min = highest, max = 0;
  for (float value : values) {
    min = std::min(min, value);
    max = std::max(max, value);
  }
  printf("boundary: min=%f max=%f\n", min, max);
  for (float &value : values) value = max == min ? 1 : (value - min) / (max - min);
}
