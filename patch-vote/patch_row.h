// Patches around neighbouring pixels of a row, kept side by side: every step of a comparison then
// runs along the row, for many patches at once, while each patch adds its terms in its own order.
#pragma once

#include <vector>

#include "patch-vote/slice_store.h"

struct PatchRow {
  int y, from, to;            // the pixels that the patches are centred on
  std::vector<float> values;  // the first one of every patch, then all second ones, and so on
  std::vector<float> mean, variance;
  std::vector<double> deviation;

  int length() const { return to - from; }
};

// Which values describe a pixel.
struct PatchForm {
  int radius;         // of the patch around it, in a single slice
  bool standardised;  // (value - mean) / variance in place of the values
  bool channels;      // its values in several slices in place of a patch
};

PatchRow makePatchRow(const PatchForm &form, const std::vector<const Slice *> &slices, int y,
                      int from, int to);

// Distances are measured between up to so many neighbours, fastest for exactly so many.
constexpr int patchesAtOnce = 16;

// Sums of squared differences between patches a, a + 1, ... of one row and b, b + 1, ... of
// another.
void measureDistances(const PatchRow &rowA, int a, const PatchRow &rowB, int b, int count,
                      float *distances);
