#include "registration/engine/pair_registration.h"

int searchRadiusAt(float ratio, int atStart) {
  return std::max(1, int(std::exp(-(ratio * ratio) / 2.0 / 0.36) * atStart));
}

float unscaledShare(const PairSettings &settings) {
  const SmoothingSettings &smoothing = settings.smoothing;
  return smoothing.SmoothingTimes > smoothing.OverSmoothTimes
             ? 0.5f
             : 1 - settings.ConfidenceOnLastDeformation;
}
