// Checks whether a deformation folds.
#pragma once

#include <cstdio>

#include "lib/field/jacobian.h"

// Finds the voxels with a weight above 0 at which the deformation folds, except in the last row,
// column and slice. For each of them, prints the volume change (0 or less) times the weight, but
// not the position.
inline void find_jacobian(const Volume<Fvector3d> &displacement, const Volume<float> &weights) {
  for (int k = 0; k < displacement.slices() - 1; k++)
    for (int i = 0; i < displacement.rows() - 1; i++)
      for (int j = 0; j < displacement.columns() - 1; j++) {
        const float weight = weights[k][i][j],
                    change = volumeChange(displacement, k, i, j) * weight;
        if (weight > 0 && change <= 0) printf("OOOps!: %f\n", change);
      }
}
