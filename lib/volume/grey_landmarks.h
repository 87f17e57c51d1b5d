// Intensity landmarks of a volume, found in its histogram.
#pragma once

#include <cstdint>
#include <vector>

#include "lib/volume/volume.h"

// Number of voxels with each of the 65536 intensities.
using GreyCounts = std::vector<int64_t>;

inline GreyCounts countValues(const Volume<unsigned short> &volume) {
  GreyCounts counts(65536);
  for (unsigned short voxel : volume) counts[voxel]++;
  return counts;
}

struct HistogramLandmark {
  int min = 0, max = 0;
  float upperProjectedMean = 0;
  float low = 0, high = 0;
};

// `low` is the first intensity at which the cumulative histogram exceeds `lower` per cent, `high`
// the last one at which it is still below `upper` per cent. If there is no such intensity, the
// landmark is left unchanged.
inline void GetMinMaxPercentile(const GreyCounts &counts, float lower, float upper,
                                HistogramLandmark &landmarks) {
  int64_t total = 0, sum = 0;
  for (int64_t count : counts) total += count;
  landmarks.min = 65535;
  landmarks.max = 0;
  bool lowFound = false;
  for (int v = 0; v < 65536; v++) {
    if (counts[v] && landmarks.min == 65535) landmarks.min = v;
    if (counts[v]) landmarks.max = v;
    sum += counts[v];
    const float percentage = sum * 100.0 / total;
    if (!lowFound && percentage > lower) {
      landmarks.low = v;
      lowFound = true;
    }
    if (percentage < upper) landmarks.high = v;
  }
}

// Returns the mean of all intensities in [first, end), or NaN if there are none.
inline float meanBetween(const GreyCounts &counts, float first, float end) {
  int64_t count = 0, sum = 0;
  for (int v = 0; v < 65536; v++) {
    if (v < first || v >= end) continue;
    count += counts[v];
    sum += v * counts[v];
  }
  return double(sum) / count;
}

// Returns the middle landmark: first computes the mean of all intensities from `low` to `high`,
// then the mean of those from this value to just below `high`.
inline float GetMeanValue(const GreyCounts &counts, const HistogramLandmark &landmarks) {
  const float mean = meanBetween(counts, landmarks.low, landmarks.high + 1);
  return meanBetween(counts, mean, landmarks.high);
}
