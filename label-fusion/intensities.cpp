#include "label-fusion/intensities.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

namespace {

using Bytes = Volume<unsigned char>;
using Sums = Volume<int>;

constexpr int reach = 5, windowSize = 11 * 11 * 11;

// Replaces each voxel with the sum of 11 voxels along `axis`, centred on it. `axis` must be the row
// or the slice axis.
Sums addRows(const Sums &sums, Ivector3d axis) {
  Sums result = Sums::like(sums);
  for (int k = 0; k < sums.slices(); k++)
    for (int i = 0; i < sums.rows(); i++)
      for (int d = -reach; d <= reach; d++) {
        const int *row = sums[std::clamp(k + d * axis.z, 0, sums.slices() - 1)]
                             [std::clamp(i + d * axis.x, 0, sums.rows() - 1)];
        for (int j = 0; j < sums.columns(); j++) result[k][i][j] += row[j];
      }
  return result;
}

// Sums value(voxel) over the window around each voxel. The sums are integers, so that the standard
// deviation of a constant window is exactly 0.
template <class Value>
Sums sumWindows(const Bytes &image, Value value) {
  const int columns = image.columns();
  Sums sums = Sums::like(image);
  std::vector<int> row(columns + 2 * reach);
  for (int k = 0; k < image.slices(); k++)
    for (int i = 0; i < image.rows(); i++) {
      for (int j = 0; j < columns + 2 * reach; j++)
        row[j] = value(image[k][i][std::clamp(j - reach, 0, columns - 1)]);
      for (int d = 0; d <= 2 * reach; d++)
        for (int j = 0; j < columns; j++) sums[k][i][j] += row[j + d];
    }
  return addRows(addRows(sums, {1, 0, 0}), {0, 0, 1});
}

}  // namespace

Volume<float> NormalizedIntensityImage(const Bytes &image) {
  const Sums sums = sumWindows(image, [](int voxel) { return voxel; });
  const Sums squares = sumWindows(image, [](int voxel) { return voxel * voxel; });
  auto result = Volume<float>::like(image);
  for (size_t i = 0; i < image.size(); i++) {
    if (image.data()[i] == 0) continue;
    const int64_t sum = sums.data()[i], square = squares.data()[i];
    const float mean = double(sum) / windowSize;
    const float deviation = std::sqrt(double(windowSize * square - sum * sum)) / windowSize;
    result.data()[i] = (image.data()[i] - mean) / (deviation > 0 ? deviation : 1);
  }
  return result;
}
