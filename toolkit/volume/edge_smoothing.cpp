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
