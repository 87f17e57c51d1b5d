// Smoothing volumes by a small Gaussian ball.
#pragma once

#include <functional>
#include <vector>

#include "lib/volume/volume.h"

// A neighbour and its part in a weighted mean.
struct Tap {
  int row, column, slice;
  double weight;
};

// The taps of a cube, by rows, columns, slices. Their weights sum to 1; those outside a ball are 0.
struct GaussianFilter {
  int radius;
  std::vector<Tap> taps;

  // Prints the radius and the weights.
  void print() const;
};

// The filter ends where the weight falls below the threshold; within it, weights that do not exceed
// the threshold count only next to the centre. `singlePrecision`: they are summed and divided so,
// which shows where they are printed.
GaussianFilter makeGaussianFilter(float sigma, double threshold, bool singlePrecision = false);

// What is outside the volume counts as 0. Calls report(row) as each row of all slices begins, in
// their order.
Volume<float> filterVolume(const GaussianFilter &filter, const Volume<float> &volume,
                           const std::function<void(int row)> &report);
