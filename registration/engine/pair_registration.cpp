/*
 * Computes a search range that shrinks along a Gaussian and a rounded number of smoothing passes
 * that falls towards half its initial value.
 */
#include "registration/engine/pair_registration.h"

int searchRadiusAt(float ratio, int atStart) {
  return std::max(1, int(std::exp(-(ratio * ratio) / 2.0 / 0.36) * atStart));
}

int hierarchicalSmoothing(int AdditionalSmth, float rate, float ratio, int iteration) {
  const float smoothing = AdditionalSmth * ((ratio / -2 + 1) * rate);
  const int times = 0.5 + smoothing;
  printf("level=%f:  iter=%d  hierarchicalSmth=%d\n", rate, iteration, times);
  return times;
}
