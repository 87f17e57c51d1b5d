// Landmarks of a volume's grey values, found in its histogram.
#pragma once

#include <cstdint>
#include <vector>

#include "lib/volume/volume.h"

// How many voxels have each of the 65536 values.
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

// The low landmark is the first value up to which there are more than `lower` percent of the
// voxels, the high one the last value up to which there are less than `upper`. One that does not
// exist keeps what it was.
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

// The mean of the voxels from one value to before another; not a number without any.
inline float meanBetween(const GreyCounts &counts, float first, float end) {
  int64_t count = 0, sum = 0;
  for (int v = 0; v < 65536; v++) {
    if (v < first || v >= end) continue;
    count += counts[v];
    sum += v * counts[v];
  }
  return double(sum) / count;
}

// The middle landmark: the mean of what lies above the mean between the two others.
inline float GetMeanValue(const GreyCounts &counts, const HistogramLandmark &landmarks) {
  const float mean = meanBetween(counts, landmarks.low, landmarks.high + 1);
  return meanBetween(counts, mean, landmarks.high);
}
