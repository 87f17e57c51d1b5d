// Reports where a deformation folds.
#pragma once

#include <cstdio>

#include "lib/field/jacobian.h"

// Prints the volume change, multiplied by the weight, of each grid point that has a weight above 0
// and at which the deformation folds.
inline void find_jacobian(const Volume<Fvector3d> &displacement, const Volume<float> &weights) {
  for (int k = 0; k < displacement.slices() - 1; k++)
    for (int i = 0; i < displacement.rows() - 1; i++)
      for (int j = 0; j < displacement.columns() - 1; j++) {
        const float weight = weights[k][i][j],
                    change = volumeChange(displacement, k, i, j) * weight;
        if (weight > 0 && change <= 0) printf("OOOps!: %f\n", change);
      }
}
