#include "libvolume/gaussian_filter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "libvolume/canny.h"
#include "libvolume/fail.h"

void GaussianFilter::print() const {
  printf("filter_width=%d\n", radius);
  for (const Tap &tap : taps) {
    printf(" %f ", tap.weight);
    if (tap.slice == radius) printf("\n");
    if (tap.slice == radius && tap.column == radius) printf("\n");
  }
}

GaussianFilter makeGaussianFilter(float sigma, double threshold) {
  int beyond = 0;
  while (!(gaussian(beyond, sigma) < threshold))
    if (++beyond == 100) fail("a Gaussian of sigma %f is too wide to filter with", sigma);
  const int radius = beyond - 1;

  GaussianFilter filter = {radius, {}};
  double sum = 0;
  for (int a = -radius; a <= radius; a++)
    for (int b = -radius; b <= radius; b++)
      for (int c = -radius; c <= radius; c++) {
        const double distance = std::sqrt(double(a * a + b * b + c * c));
        const float weight = gaussian(float(distance), sigma);
        const bool counts = weight > threshold || distance < 2;
        filter.taps.push_back(
            {a, b, c, counts ? float(weight / (sigma * sigma * 6.283185)) : 0.0f});
        sum += filter.taps.back().weight;
      }
  for (Tap &tap : filter.taps) tap.weight /= sum;
  return filter;
}

namespace {

// The volume within a margin of zeros, in which a filter needs no test for the border.
Volume<float> withMargin(const Volume<float> &volume, int margin) {
  Volume<float> result(volume.rows() + 2 * margin, volume.columns() + 2 * margin,
                       volume.slices() + 2 * margin);
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      std::copy_n(volume[k][i], volume.columns(), result[k + margin][i + margin] + margin);
  return result;
}

// Filters one row of the volume within the margin. Each tap is taken for the whole row, so every
// voxel still meets its neighbours in the order of the taps.
void filterRow(const GaussianFilter &filter, const Volume<float> &padded, int slice, int row,
               float *sums, int columns) {
  std::fill_n(sums, columns, 0.0f);
  for (const Tap &tap : filter.taps) {
    const float weight = tap.weight;
    if (weight == 0) continue;
    const float *neighbours =
        padded[slice + filter.radius + tap.slice][row + filter.radius + tap.row] + filter.radius +
        tap.column;
    for (int j = 0; j < columns; j++) sums[j] += weight * neighbours[j];
  }
}

}  // namespace

Volume<float> filterVolume(const GaussianFilter &filter, const Volume<float> &volume,
                           const std::function<void(int row)> &report) {
  const Volume<float> padded = withMargin(volume, filter.radius);
  auto result = Volume<float>::like(volume);
  int begun = 0;  // counted, so that the reports are the same whichever thread comes first
#pragma omp parallel for schedule(dynamic)
  for (int i = 0; i < volume.rows(); i++) {
#pragma omp critical
    report(begun++);
    for (int k = 0; k < volume.slices(); k++)
      filterRow(filter, padded, k, i, result[k][i], volume.columns());
  }
  return result;
}
