#pragma once

#include <vector>

#include "lib/volume/trilinear.h"

// How many of the model's labels differ from the subject's where the field leads.
inline int differences(const std::vector<unsigned char> &model,
                       const std::vector<unsigned char> &subject, const Volume<Fvector3d> &field) {
  auto volume = Volume<unsigned char>::like(field);
  std::copy(subject.begin(), subject.end(), volume.begin());
  const auto warped = warpVolume(volume, field, false);
  int n = 0;
  for (size_t i = 0; i < model.size(); i++) n += model[i] != warped.data()[i];
  return n;
}
