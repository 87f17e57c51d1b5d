#include "registration/engine/pair_registration.h"

int PairProgram::searchRadius(int, float ratio) const {
  return std::max(1, int(std::exp(-(ratio * ratio) / 2.0 / 0.36) * settings.search_resolution));
}

float PairProgram::unscaledShare() const {
  const SmoothingSettings &smoothing = settings.smoothing;
  return smoothing.SmoothingTimes > smoothing.OverSmoothTimes
             ? 0.5f
             : 1 - settings.ConfidenceOnLastDeformation;
}

Volume<unsigned char> sampleVolume(const Volume<unsigned char> &volume, float rate, int side,
                                   int slices) {
  Volume<unsigned char> sampled(side, side, slices);
  auto from = [=](int at, int n) { return std::min(int(rate * at), n - 1); };
  for (int k = 0; k < slices && volume.slices() / rate > k; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++)
        sampled[k][i][j] =
            volume[from(k, volume.slices())][from(i, volume.rows())][from(j, volume.columns())];
  return sampled;
}
