/*
 * Samples a Gaussian into the weights that smooth and derive apply, cutting off the negligible
 * tail.
 */
#include "lib/volume/canny.h"

float gaussian(float x, float s) {
  return float(std::exp(double(-x * x / ((s + s) * s))));
}

EdgeKernel::EdgeKernel(double sigma, bool normalised) {
  const float s = float(sigma);
  for (width = 0; width < maxWidth; width++) {
    const float x = float(width), here = gaussian(x, s);
    // With sigma 1 the width becomes 4, as exp(-8) is below 0.005. Distance 1 is kept however
    // small sigma is.
    if (here <= 0.005 && width >= 2) break;
    const double before = gaussian(x - 0.5f, s), after = gaussian(x + 0.5f, s);
    smoothing[width] = (here + before + after) / 3 / (6.283185 * sigma * sigma);
    derivative[width] = after - before;
  }
  if (!normalised) return;
  // Both halves share the centre weight, so each half sums to 1 after the division and the whole
  // smoothing kernel to 2.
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
