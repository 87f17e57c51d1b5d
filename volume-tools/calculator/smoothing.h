// Gaussian smoothing of the first input.
#pragma once

#include <cmath>
#include <vector>

#include "volume-tools/calculator/run.h"

// Fills the array with a normalised Gaussian, one weight per voxel. `sigma` is in voxels, whatever
// their size in millimetres.
inline void fillFilterArray(std::vector<float> &weights, float sigma) {
  const long long size = weights.size(), centre = (size - 1) / 2;
  for (long long i = 0; i < size; i++) {
    const float exponent = float((centre - i) * (i - centre)) / ((sigma + sigma) * sigma);
    weights[i] = float(std::exp(double(exponent)) / (2.5066272160016134 * sigma));
  }
  float sum = 0;
  for (float weight : weights) sum += weight;
  for (float &weight : weights) weight /= sum;
  printf("\n");
}

inline void listWeights(const std::vector<float> &weights) {
  printf("the filter array is:\n ");
  for (float weight : weights) printf("%f ", weight);
}

// Adds a weighted row to the sums. With integer voxels, the fraction is cut off after every
// addition. The sums always fit the voxel type, so a plain conversion is safe.
template <class T>
void addWeightedRow(T *sums, const T *row, float weight, int columns) {
  for (int j = 0; j < columns; j++) sums[j] = T(weight * row[j] + sums[j]);
}

enum class Axis { slices, rows, columns };

// Smooths one row along `axis`. Adds one weighted row after another, which keeps the order of
// additions for every voxel. Voxels outside the volume are skipped.
template <class T>
void smoothRow(const Volume<T> &from, Axis axis, const std::vector<float> &weights, int slice,
               int row, T *sums) {
  const int columns = from.columns(), reach = (int(weights.size()) - 1) / 2;
  std::fill_n(sums, columns, T(0));
  for (int t = -reach; t <= reach; t++) {
    const float weight = weights[reach + t];
    if (axis == Axis::columns) {
      const int first = std::max(0, -t), end = std::min(columns, columns - t);
      if (first < end)
        addWeightedRow(sums + first, from[slice][row] + first + t, weight, end - first);
    } else {
      const int k = axis == Axis::slices ? slice + t : slice;
      const int i = axis == Axis::rows ? row + t : row;
      if (from.contains(k, i, 0)) addWeightedRow(sums, from[k][i], weight, columns);
    }
  }
}

// Smooths the volume along one axis. Prints a dot for every tenth slice, or for every tenth row
// when it smooths across slices.
template <class T>
void smoothAlong(Axis axis, const std::vector<float> &weights, Volume<T> &volume) {
  const int steps = axis == Axis::slices ? volume.rows() : volume.slices();
  for (int n = 0; n < steps; n += 10) putchar('.');
  fflush(stdout);
  auto smoothed = Volume<T>::like(volume);
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++) smoothRow(volume, axis, weights, k, i, smoothed[k][i]);
  volume = std::move(smoothed);
}

// The second input is a mask: where it is negative, the first input is set to 0 before smoothing.
template <class T>
void smooth(Run<T> &run) {
  const Settings &s = run.settings;
  const float width = s.smoothingWidth, sigma = float(width / std::sqrt(std::log(4.0)));
  if (s.verbose) printf("sigma isze is %f\n", sigma);
  const auto makeWeights = [&](float voxelSize) {
    const float size = 1.0f + (width + width) / voxelSize;
    if (!(sigma * sigma > 0 && size >= 1 && size < 1e6f))
      fail("option -g: the width cannot be %f with voxels of %f mm", width, voxelSize);
    std::vector<float> weights(static_cast<int>(size));
    fillFilterArray(weights, sigma);
    return weights;
  };

  std::vector<float> weights = makeWeights(s.voxelSize.y);
  std::transform(run.first.begin(), run.first.end(), run.second.begin(), run.first.begin(),
                 [](T voxel, T mask) { return mask < 0 ? T(0) : voxel; });
  if (s.verbose) listWeights(weights);
  printf("\nsmoothing y direction with kwidth=%d ", int(weights.size()));
  smoothAlong(Axis::columns, weights, run.first);

  weights = makeWeights(s.voxelSize.x);
  printf("\nsmoothing x direction with kwidth=%d", int(weights.size()));
  if (s.verbose) listWeights(weights);
  smoothAlong(Axis::rows, weights, run.first);

  weights = makeWeights(s.voxelSize.z);
  printf("\nsmoothing z direction with kwidth=%d", int(weights.size()));
  if (s.verbose) listWeights(weights);
  smoothAlong(Axis::slices, weights, run.first);
  copyMoved(run.first, run.output, 0, 0);
}
