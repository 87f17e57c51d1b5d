/*
 * Reduces a displacement field to a mean vector, a mean length or a count of mismatched labels.
 */
#pragma once

#include <vector>

#include "lib/numeric/vector_geometry.h"
#include "lib/volume/trilinear.h"

// Opposite displacements cancel: (1, 0, 0) and (-1, 0, 0) average to zero, while their mean length
// is 1.
inline Fvector3d meanDisplacement(const Volume<Fvector3d> &field) {
  Fvector3d sum = {};
  for (const Fvector3d &v : field) sum = sum + v;
  return sum / field.size();
}

inline double meanLength(const Volume<Fvector3d> &field) {
  double sum = 0;
  for (const Fvector3d &v : field) sum += Fvector3dmag(v);
  return sum / field.size();
}

// The number of voxels whose label in the model differs from that of the warped subject.
inline int differences(const std::vector<unsigned char> &model,
                       const std::vector<unsigned char> &subject, const Volume<Fvector3d> &field) {
  // The subject takes its dimensions from the field, so it must not have more voxels.
  auto volume = Volume<unsigned char>::like(field);
  std::copy(subject.begin(), subject.end(), volume.begin());
  const auto warped = warpVolume(volume, field, false);
  int n = 0;
  for (size_t i = 0; i < model.size(); i++) n += model[i] != warped.data()[i];
  return n;
}
