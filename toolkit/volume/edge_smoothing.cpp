/*
 * Two separate blurs for byte volumes. The first convolves with a normalised Gaussian in float and
 * converts to bytes only at the end, and the second fills empty voxels from their edge neighbours.
 */
#include "toolkit/volume/edge_smoothing.h"

#include <cmath>
#include <cstdio>

#include "lib/volume/gaussian_filter.h"
#include "lib/volume/voxel_value.h"

Volume<unsigned char> Get3dGradientFrom3dEdgeMap(const Volume<unsigned char> &volume, float sigma) {
  GaussianFilter filter = {2, {}};
  double sum = 0;
  for (int i = -2; i <= 2; i++)
    for (int j = -2; j <= 2; j++)
      for (int k = -2; k <= 2; k++) {
        filter.taps.push_back(
            {i, j, k, std::exp(-(i * i + j * j + k * k) / (2.0 * sigma * sigma))});
        sum += filter.taps.back().weight;
      }
  // Weights that add up to 1 keep the strength of a uniform region unchanged.
  for (Tap &tap : filter.taps) tap.weight /= sum;

  auto values = Volume<float>::like(volume);
  std::copy(volume.begin(), volume.end(), values.begin());
  const Volume<float> smooth = filterVolume(filter, values, [](int) {});
  auto result = Volume<unsigned char>::like(volume);
  for (int k = 2; k < volume.slices() - 2; k++) {
    printf("k=%d\n", k);
    for (int i = 2; i < volume.rows() - 2; i++)
      for (int j = 2; j < volume.columns() - 2; j++)
        result[k][i][j] = limitToVoxel<unsigned char>(smooth[k][i][j]);
  }
  return result;
}

void BluringCannyEdge(Volume<unsigned char> &strengths) {
  // Reading from a copy stops freshly filled voxels from spreading further in the same pass.
  const Volume<unsigned char> before = strengths.copy();
  for (int k = 1; k < before.slices() - 1; k++)
    for (int i = 1; i < before.rows() - 1; i++)
      for (int j = 1; j < before.columns() - 1; j++) {
        if (before[k][i][j] != 0) continue;
        int sum = 0, count = 0;
        for (int n = 0; n < 27; n++) {
          // n runs through the 3 x 3 x 3 block: n = 14 gives the offsets 0, 0 and 1.
          const int strength = before[k + n / 9 - 1][i + n / 3 % 3 - 1][j + n % 3 - 1];
          sum += strength;
          count += strength != 0;
        }
        // Zeros do not dilute the mean: neighbours 100 and 51 give 151 / 2 = 75.
        if (count > 0) strengths[k][i][j] = sum / count;
      }
}
