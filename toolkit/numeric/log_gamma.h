/*
 * Approximates the logarithm of the gamma function with a six-term Lanczos series, computed in
 * double and rounded to float at the end.
 */
#pragma once

#include <cmath>

// The logarithm of the gamma function for x > 0.
inline float gammln(float x) {
  constexpr double coefficients[] = {76.18009172947146,  -86.50532032941678,   24.01409824083091,
                                     -1.231739572450155, 0.001208650973866179, -5.395239384953e-6};
  const double y = x, tmp = y + 5.5 - (y + 0.5) * std::log(y + 5.5);
  double series = 1.000000000190015;
  for (int j = 0; j < 6; j++) series += coefficients[j] / (y + j + 1);
  // Staying with logarithms avoids overflow: gamma(36) itself already exceeds the float range.
  return float(std::log(2.5066282746310007 * series / y) - tmp);
}
