// Intensity statistics of a neighbourhood, as one byte each.
#pragma once

#include <cmath>

struct BallStatistics {
  unsigned char mean, spread;  // spread: standard deviation
  // Mean of the voxels brighter than the overall mean, minus the mean of all others. If no voxel is
  // brighter, the difference is negative and only its low byte is kept.
  unsigned char contrast;
};

inline BallStatistics ballStatistics(const unsigned char *values, int count) {
  int sum = 0;
  for (int n = 0; n < count; n++) sum += values[n];
  const int mean = int(float(sum) / count);
  long long squares = 0;
  int brightSum = 0, bright = 0;
  for (int n = 0; n < count; n++) {
    const int difference = values[n] - mean;
    squares += difference * difference;
    bright += difference > 0;
    brightSum += difference > 0 ? values[n] : 0;
  }
  auto meanOf = [](int sum, int count) { return count ? float(sum) / count : 0; };
  return {
      (unsigned char)mean, (unsigned char)std::sqrt(float(squares) / count),
      (unsigned char)(int)(meanOf(brightSum, bright) - meanOf(sum - brightSum, count - bright))};
}
