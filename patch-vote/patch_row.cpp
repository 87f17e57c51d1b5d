/*
 * Gathers the values to compare for a run of neighbouring pixels into one table, and sums squared
 * differences between two such tables. makePatchRow() fills the table with one block of length()
 * floats per patch position or feature map, and addMoments() and measureDistances() step through
 * it with that same stride. Both rows of a comparison must be made with the same form, so that
 * their blocks correspond.
 */
#include "patch-vote/patch_row.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// Computes the mean, variance and standard deviation of every patch. Sums are in single precision,
// divisions in double precision: the results depend on this.
void addMoments(PatchRow &row) {
  // The row must contain at least one pixel, as its length is the divisor. For radius 1 and 10
  // pixels, values holds 90 floats, so patch is 9.
  const size_t n = row.length(), patch = row.values.size() / n;
  row.mean.assign(n, 0);
  row.variance.assign(n, 0);
  row.deviation.resize(n);
  for (size_t q = 0; q < patch; q++)
    for (size_t c = 0; c < n; c++) row.mean[c] += row.values[q * n + c];
  for (float &mean : row.mean) mean = float(mean / double(patch));
  for (size_t q = 0; q < patch; q++)
    for (size_t c = 0; c < n; c++) {
      const float difference = row.values[q * n + c] - row.mean[c];
      row.variance[c] += difference * difference;
    }
  for (size_t c = 0; c < n; c++) {
    row.variance[c] = float(row.variance[c] / double(patch));
    row.deviation[c] = std::sqrt(double(row.variance[c]));
  }
}

}  // namespace

PatchRow makePatchRow(const PatchForm &form, const std::vector<const Slice *> &slices, int y,
                      int from, int to) {
  PatchRow row{y, from, to, {}, {}, {}, {}};
  const int r = form.radius;
  row.values.reserve((form.channels ? slices.size() : size_t(2 * r + 1) * (2 * r + 1)) *
                     (to - from));
  const auto add = [&](const Slice &slice, int dy, int dx) {
    // For dx = -1 this copies columns from - 1 to to - 2, the left neighbours of all centres.
    // Slices therefore need a border of at least the radius.
    const float *pixels = slice.row(y + dy) + dx;
    row.values.insert(row.values.end(), pixels + from, pixels + to);
  };
  // Feature maps return early: their moments stay empty and `standardised` has no effect.
  if (form.channels) {
    for (const Slice *slice : slices) add(*slice, 0, 0);
    return row;
  }
  for (int dy = -r; dy <= r; dy++)
    for (int dx = -r; dx <= r; dx++) add(*slices[0], dy, dx);
  addMoments(row);
  if (form.standardised) {
    const size_t n = row.length();
    for (size_t i = 0; i < row.values.size(); i += n)
      for (size_t c = 0; c < n; c++)
        row.values[i + c] = (row.values[i + c] - row.mean[c]) / row.variance[c];
  }
  return row;
}

// For exactly patchesAtOnce patches, the sums are kept in four vector registers. The terms are
// added in the same order as in the general loop at the end.
void measureDistances(const PatchRow &rowA, int a, const PatchRow &rowB, int b, int count,
                      float *distances) {
  // Alignment 4 permits loads at any float, since a and b need not be multiples of four.
  typedef float Lanes __attribute__((vector_size(16), aligned(4), may_alias));
  const float *valuesA = &rowA.values[a], *valuesB = &rowB.values[b];
  const size_t patch = rowA.values.size() / rowA.length();
  if (count == patchesAtOnce) {
    // Register i sums patches 4 * i to 4 * i + 3, so copying the registers yields the distances in
    // order.
    Lanes sums[patchesAtOnce / 4] = {};
    for (size_t q = 0; q < patch; q++, valuesA += rowA.length(), valuesB += rowB.length())
      for (int i = 0; i < patchesAtOnce / 4; i++) {
        const Lanes difference = ((const Lanes *)valuesA)[i] - ((const Lanes *)valuesB)[i];
        sums[i] += difference * difference;
      }
    memcpy(distances, sums, sizeof sums);
    return;
  }
  std::fill_n(distances, count, 0.0f);
  for (size_t q = 0; q < patch; q++, valuesA += rowA.length(), valuesB += rowB.length())
    for (int c = 0; c < count; c++) {
      const float difference = valuesA[c] - valuesB[c];
      distances[c] += difference * difference;
    }
}
