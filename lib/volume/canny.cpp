#include "lib/volume/canny.h"

#include "lib/volume/voxel_value.h"

float gaussian(float x, float s) {
  return float(std::exp(double(-x * x / ((s + s) * s))));
}

EdgeKernel::EdgeKernel(double sigma, bool normalised) {
  const float s = float(sigma);
  for (width = 0; width < maxWidth; width++) {
    const float x = float(width), here = gaussian(x, s);
    if (here <= 0.005 && width >= 2) break;
    const double before = gaussian(x - 0.5f, s), after = gaussian(x + 0.5f, s);
    smoothing[width] = (here + before + after) / 3 / (6.283185 * sigma * sigma);
    derivative[width] = after - before;
  }
  if (!normalised) return;
  double smoothingSum = smoothing[0] / 2, derivativeSum = 0;
  for (int k = 1; k < width; k++) {
    smoothingSum += smoothing[k];
    derivativeSum += std::fabs(derivative[k]);
  }
  for (int k = 0; k < width; k++) {
    smoothing[k] /= smoothingSum;
    derivative[k] /= derivativeSum;
  }
}

void canny_core(int cols, int rows, const unsigned char *image, unsigned char *gradient,
                unsigned char *edges, unsigned char *direction, double sigma) {
  const EdgeKernel kernel(sigma);
  const auto derivatives = edgeGradient<float>(
      kernel, cols, rows, [&](int p, int step) { return kernel.smooth(image, p, step); });
  const float *const x = derivatives.x.data(), *const y = derivatives.y.data();
  findEdges(kernel, cols, rows, x, y, [&](int p, double magnitude, bool isEdge) {
    gradient[p] = limitToVoxel<unsigned char>(1.5 * magnitude);
    if (!isEdge) return;
    edges[p] = gradient[p];
    direction[p] =
        limitToVoxel<unsigned char>(24 * (std::atan2(double(x[p]), double(y[p])) + M_PI));
  });
}
