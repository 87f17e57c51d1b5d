#include "lib/volume/gaussian_filter.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "lib/program/fail.h"
#include "lib/volume/canny.h"

void GaussianFilter::print() const {
  printf("filter_width=%d\n", radius);
  for (const Tap &tap : taps) {
    printf(" %f ", tap.weight);
    if (tap.slice == radius) printf("\n");
    if (tap.slice == radius && tap.column == radius) printf("\n");
  }
}

GaussianFilter makeGaussianFilter(float sigma, double threshold, bool singlePrecision) {
  int beyond = 0;
  while (!(gaussian(beyond, sigma) < threshold))
    if (++beyond == 100) fail("a Gaussian with a sigma of %f is too wide for the filter", sigma);
  const int radius = beyond - 1;

  const auto rounded = [=](double value) { return singlePrecision ? float(value) : value; };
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
        sum = rounded(sum + filter.taps.back().weight);
      }
  for (Tap &tap : filter.taps) tap.weight = rounded(tap.weight / sum);
  return filter;
}

namespace {

// Number of voxels of a row that are filtered together.
constexpr int groupSize = 32;

// Adds a margin of zeros, so that the filter needs no bounds tests. Additional zeros at the end of
// each row fill up the last group.
Volume<float> withMargin(const Volume<float> &volume, int margin) {
  Volume<float> result(volume.rows() + 2 * margin, volume.columns() + 2 * margin + groupSize,
                       volume.slices() + 2 * margin);
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      std::copy_n(volume[k][i], volume.columns(), result[k + margin][i + margin] + margin);
  return result;
}

// `place` is the distance in memory from a voxel to this neighbour.
struct Neighbour {
  float weight;
  ptrdiff_t place;
};

std::vector<Neighbour> neighboursIn(const Volume<float> &padded, const GaussianFilter &filter) {
  std::vector<Neighbour> neighbours;
  for (const Tap &tap : filter.taps)
    if (const float weight = tap.weight)
      neighbours.push_back(
          {weight,
           (ptrdiff_t(tap.slice) * padded.rows() + tap.row) * padded.columns() + tap.column});
  return neighbours;
}

// Filters one group. The sums are kept in vector registers. Each voxel adds its neighbours in the
// order of the taps, so the result is the same as one voxel at a time.
void filterGroup(const std::vector<Neighbour> &neighbours, const float *voxels, float *result) {
  typedef float Floats __attribute__((vector_size(16), aligned(alignof(float)), may_alias));
  constexpr int registers = groupSize / 4;
  Floats sums[registers] = {};
  for (const Neighbour &neighbour : neighbours) {
    const Floats *values = reinterpret_cast<const Floats *>(voxels + neighbour.place);
#pragma GCC unroll 8
    for (int r = 0; r < registers; r++) sums[r] += neighbour.weight * values[r];
  }
#pragma GCC unroll 8
  for (int r = 0; r < registers; r++) reinterpret_cast<Floats *>(result)[r] = sums[r];
}

}  // namespace

Volume<float> filterVolume(const GaussianFilter &filter, const Volume<float> &volume,
                           const std::function<void(int row)> &report) {
  const Volume<float> padded = withMargin(volume, filter.radius);
  const std::vector<Neighbour> neighbours = neighboursIn(padded, filter);
  auto result = Volume<float>::like(volume);
  int begun = 0;  // so that the reported rows ascend, whichever thread comes first
#pragma omp parallel for schedule(dynamic)
  for (int i = 0; i < volume.rows(); i++) {
#pragma omp critical
    report(begun++);
    for (int k = 0; k < volume.slices(); k++)
      for (int j = 0; j < volume.columns(); j += groupSize) {
        float group[groupSize];
        filterGroup(neighbours, padded[k + filter.radius][i + filter.radius] + filter.radius + j,
                    group);
        std::copy_n(group, std::min(groupSize, volume.columns() - j), result[k][i] + j);
      }
  }
  return result;
}
