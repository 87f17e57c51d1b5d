/*
 * Supplies the factors for the scale search and applies the chosen ones to the displacement field,
 * voxel by voxel.
 */
#include "registration/engine/scale_estimate.h"

std::vector<float> scalingsTried() {
  std::vector<float> scalings;
  for (float scaling = 0.85; scaling < 1.35; scaling = scaling + 0.05) scalings.push_back(scaling);
  return scalings;
}

namespace {

float scaledDisplacement(int at, float displacement, float centre, float scaling, int limit) {
  // Scales the displaced position, then turns it back into a displacement. At voxel 10 with
  // displacement 2, centre 20 and scaling 1.1, position 12 becomes 11.2, so the result is 1.2.
  float u = scaling * (at + displacement - centre) + centre - at;
  if (at + u < 0) u = -at;
  if (at + u >= limit) u = limit - at;
  return u;
}

}  // namespace

void scaleField(Volume<Fvector3d> &field, const Fvector3d &centre, const Fvector3d &scaling,
                const Ivector3d &limit) {
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        Fvector3d &v = field[k][i][j];
        v = {scaledDisplacement(i, v.x, centre.x, scaling.x, limit.x),
             scaledDisplacement(j, v.y, centre.y, scaling.y, limit.y),
             scaledDisplacement(k, v.z, centre.z, scaling.z, limit.z)};
      }
}
