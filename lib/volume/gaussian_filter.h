// Smooths volumes with a ball-shaped Gaussian filter.
#pragma once

#include <functional>
#include <vector>

#include "lib/volume/volume.h"

// The offset of a neighbour and its weight.
struct Tap {
  int row, column, slice;
  double weight;
};

// The taps form a cube, ordered by row, column and slice. Their weights sum to 1. Taps outside the
// ball have weight 0.
struct GaussianFilter {
  int radius;
  std::vector<Tap> taps;

  // Prints the radius and the weights.
  void print() const;
};

// The radius is the largest distance along an axis at which the Gaussian (1 at the centre) is not
// below `threshold`. Within the cube, taps that do not exceed the threshold get weight 0, except
// those next to the centre. `singlePrecision`: normalises the weights in float, because the results
// of some programs depend on this rounding.
GaussianFilter makeGaussianFilter(float sigma, double threshold, bool singlePrecision = false);

// Smooths the volume; voxels outside it are treated as 0. Each time a row is about to be filtered
// in all slices, calls report() with the number of rows started before it. With several threads,
// this can differ from the index of the row.
Volume<float> filterVolume(const GaussianFilter &filter, const Volume<float> &volume,
                           const std::function<void(int row)> &report);
