// Smooths a volume: each voxel becomes the mean over a disc in its own slice and the same disc in
// the slices before and after.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"

// `halfWidths` contains, for each row of the disc, the number of voxels on each side of the middle
// column. A disc of radius 0 is a single voxel; with a negative radius it is empty.
struct Disc {
  int radius;
  std::vector<int> halfWidths;

  // The number of voxels in all three slices.
  int voxels() const {
    int count = 0;
    for (int half : halfWidths) count += 3 * (2 * half + 1);
    return count;
  }
};

inline Disc find_nbhd(int radius) {
  Disc disc = {radius, {}};
  for (int row = -radius; row <= radius; row++)
    disc.halfWidths.push_back(int(0.5 + std::sqrt(double(radius) * radius - double(row) * row)));
  return disc;
}

// Replaces each voxel with the mean of its neighbourhood. Neighbours outside the volume are
// ignored.
template <class T>
void image_blur(Volume<T> &volume, const Disc &disc) {
  puts("Blurring");
  const int rows = volume.rows(), columns = volume.columns(), slices = volume.slices(),
            r = disc.radius, margin = std::min(r, columns);
  // Computes the running sums of a row, extended beyond both ends. The sum over any range is then
  // the difference of two running sums.
  const auto sumUp = [&](int *before, auto value) {
    for (int j = 0; j < columns; j++) before[margin + j + 1] = before[margin + j] + value(j);
    std::fill_n(before + margin + columns + 1, margin, before[margin + columns]);
  };
  Volume<int> valuesBefore(rows, columns + 2 * margin + 1, slices);
#pragma omp parallel for
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++)
      sumUp(valuesBefore[k][i], [&](int j) { return volume[k][i][j]; });
  std::vector<int> voxelsBefore(columns + 2 * margin + 1);
  sumUp(voxelsBefore.data(), [](int) { return 1; });

#pragma omp parallel for
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++) {
      std::vector<int> sums(columns), counts(columns);
      for (int slice = std::max(k - 1, 0); slice <= std::min(k + 1, slices - 1); slice++)
        for (int row = std::max(i - r, 0); row <= std::min(i + r, rows - 1); row++) {
          const int half = std::min(disc.halfWidths[row - i + r], margin);
          const int *const values = valuesBefore[slice][row] + margin, *const voxels =
                                                                           voxelsBefore.data() +
                                                                           margin;
          for (int j = 0; j < columns; j++) {
            sums[j] += values[j + half + 1] - values[j - half];
            counts[j] += voxels[j + half + 1] - voxels[j - half];
          }
        }
      for (int j = 0; j < columns; j++)
        volume[k][i][j] = truncateToVoxel<T>(float(sums[j]) / counts[j] + 0.5);
    }
}
