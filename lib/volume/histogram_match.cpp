/*
 * Searches for the intensity map between two volumes by comparing histograms and applies it to
 * voxels. makeHistogram() prepares one histogram per volume. For each scale and shift, findMap()
 * carries either histogram over to the intensities of the other and adds up both distances, so a
 * map must fit in both directions. applyMap() then changes a volume in place.
 */
#include "lib/volume/histogram_match.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <vector>

#include "lib/program/fail.h"
#include "lib/volume/byte_values.h"

void LinearlyInterpolateHistogram(GreyShares &h) {
  // Bins before the first filled one and after the last stay 0; an empty histogram is left as it
  // is.
  int lower = 0;
  while (lower < 256 && h[lower] == 0) lower++;
  for (int upper = lower + 1; upper < 256; upper++) {
    if (h[upper] == 0) continue;
    for (int i = lower + 1; i < upper; i++) {
      // The share stays below one half, so the previous bin counts more. Between filled bins 10
      // and 14, bin 11 takes 10 / 24 of bin 14 and the rest from bin 10.
      const float share = float(i - 1) / (i - 1 + upper);
      h[i] = (1 - share) * h[i - 1] + share * h[upper];
    }
    lower = upper;
  }
}

namespace {

// Works on a copy. Carrying leaves gaps and skips or repeats bins, so they are filled and the sum
// is brought back to 1 before comparing.
float distanceTo(GreyShares carried, const GreyShares &target) {
  LinearlyInterpolateHistogram(carried);
  Vector_Normalization(carried);
  return vector_distance(carried, target);
}

// Returns a histogram whose bin j is bin at(j) of h. The bins of h below the smallest at(j) are
// added to the first bin of the result, and those from the largest at(j) to 254 to the last one.
template <class At>
GreyShares carry(const GreyShares &h, At at) {
  GreyShares result;
  int min = INT_MAX, max = INT_MIN;
  for (int j = 0; j < 256; j++) {
    const int m = at(j);
    result[j] = m >= 0 && m < 256 ? h[m] : 0;
    min = std::min(min, m);
    max = std::max(max, m);
  }
  float below = 0, above = 0;
  // The limit of 256 keeps the index valid if the map lies wholly above the histogram.
  for (int m = 0; m < std::min(min, 256); m++) below += h[m];
  for (int m = std::max(max, 0); m < 255; m++) above += h[m];
  result[0] += below;
  result[255] += above;
  return result;
}

}  // namespace

void mysort(float *values, int n) {
  for (float *const end = values + n; values < end; values++) {
    const std::vector<float> rest(values, end);
    *values = *std::max_element(rest.begin(), rest.end());
    // Writes fewer values than it read if the maximum occurs repeatedly; the old values behind
    // them stay and are sorted again. 5 5 5 1 2 first becomes 5 1 2 1 2 and finally 5 2 2 1 1.
    std::copy_if(rest.begin(), rest.end(), values + 1, [=](float v) { return v < *values; });
  }
}

void smooth_histogram_byMedianFilter(GreyShares &h, EqualValues equalValues) {
  // Each window must see unfiltered bins. The two bins at either end keep their values.
  const GreyShares old = h;
  for (int v = 2; v < 254; v++) {
    float window[5];
    std::copy_n(&old[v - 2], 5, window);
    if (equalValues == EqualValues::kept)
      std::nth_element(window, window + 2, window + 5);
    else
      mysort(window, 5);
    h[v] = window[2];
  }
}

void Vector_Normalization(GreyShares &h) {
  float sum = 0;
  for (float value : h) sum += value;
  // An empty histogram becomes NaN through 0 / 0, which makeHistogram() tests for.
  for (float &value : h) value /= sum;
}

GreyShares makeHistogram(const Volume<unsigned char> &volume, const std::string &name,
                         EqualValues equalValues) {
  const ValueCounts counts = countValues(volume);
  GreyShares h;
  for (int v = 0; v < 256; v++) h[v] = counts[v] / float(volume.size());
  // Turns shares of all voxels into shares of those that are not 0: if h[0] is 0.75, 0.05 becomes
  // 0.2. This must precede clearing h[0].
  if (h[0] < 1)
    for (int v = 1; v < 256; v++) h[v] = h[v] / (1.0 - h[0]);
  h[0] = 0;
  LinearlyInterpolateHistogram(h);
  smooth_histogram_byMedianFilter(h, equalValues);
  Vector_Normalization(h);
  if (std::isnan(h[0])) fail("%s: too few different intensities for a histogram", name.c_str());
  return h;
}

float vector_distance(const GreyShares &a, const GreyShares &b) {
  float sum = 0;
  for (int v = 0; v < 256; v++) sum += (a[v] - b[v]) * (a[v] - b[v]);
  return std::sqrt(sum);
}

GreyShares vector_transform(const GreyShares &h, int shift, float scale) {
  // With shift 10 and scale 2, bin 30 reads bin 40; in the inverse, bin 40 reads bin 30.
  return carry(h, [=](int j) { return int(0.5 + (j - shift) * scale); });
}

GreyShares vector_InverseTransform(const GreyShares &h, int shift, float scale) {
  return carry(h, [=](int j) { return int(shift + j / scale + 0.5); });
}

GreyMap findMap(const GreyShares &hA, const GreyShares &hB, float maximalScale) {
  // All scales above twice the number of intensities give the same result.
  maximalScale = std::min(maximalScale, 512.0f);
  std::vector<GreyMap> maps;  // the best map for each scale
  for (float scale = 0.4; scale < maximalScale; scale = scale + 0.01) maps.push_back({scale});
#pragma omp parallel for schedule(dynamic)
  for (GreyMap &best : maps)
    for (int shift = -150; shift < 150; shift++) {
      const float there = distanceTo(vector_transform(hB, shift, best.scale), hA);
      // The second distance cannot be negative, so the sum could not be smaller. A NaN passes this
      // test but fails the next one.
      if (there >= best.distance) continue;
      const float distance = there + distanceTo(vector_InverseTransform(hA, shift, best.scale), hB);
      if (distance < best.distance) best = {best.scale, shift, distance};
    }
  // Compared in order after the parallel loop, so that the lowest scale wins a tie regardless of
  // the threads.
  GreyMap best;
  for (const GreyMap &map : maps)
    if (map.distance < best.distance) best = map;
  return best;
}

void applyMap(Volume<unsigned char> &volume, const GreyMap &map) {
  for (unsigned char &voxel : volume) {
    if (voxel == 0) continue;
    // With shift 10 and scale 2, 40 becomes 60, 5 becomes 1 and 200 becomes 255.
    const int value = 0.5 + (voxel - map.shift) * map.scale;
    voxel = value < 0 ? 1 : std::min(value, 255);
  }
}
