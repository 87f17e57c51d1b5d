// Patches around neighbouring pixels of a row. Corresponding values of all patches are stored side
// by side, so that many patches can be compared at once. The terms of each sum are still added in
// the same order as for a single patch.
#pragma once

#include <vector>

#include "patch-vote/slice_store.h"

struct PatchRow {
  int y, from, to;            // centres of the patches: row y, columns from ... to - 1
  std::vector<float> values;  // the first value of every patch, then all second values, and so on
  std::vector<float> mean, variance;
  std::vector<double> deviation;

  int length() const { return to - from; }
};

// Which values are compared for each pixel.
struct PatchForm {
  int radius;         // of the square patch around the pixel
  bool standardised;  // use (value - mean) / variance instead of the raw values
  bool channels;      // use the pixel's values in several feature maps instead of a patch
};

PatchRow makePatchRow(const PatchForm &form, const std::vector<const Slice *> &slices, int y,
                      int from, int to);

// Maximum `count` for measureDistances(), which is fastest if `count` has exactly this value.
constexpr int patchesAtOnce = 16;

// Computes `count` sums of squared differences: between patches a and b, a + 1 and b + 1, and so
// on.
void measureDistances(const PatchRow &rowA, int a, const PatchRow &rowB, int b, int count,
                      float *distances);
