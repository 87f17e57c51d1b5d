// Measures how a deformation field changes the local volume.
#pragma once

#include <cstdio>

#include "lib/volume/volume.h"

// Returns the Jacobian determinant of the map from a voxel to its displaced position: above 1, the
// volume grows. Uses the next row, column and slice, which must exist.
inline float volumeChange(const Volume<Fvector3d> &field, int slice, int row, int column) {
  const Fvector3d &d = field[slice][row][column], &r = field[slice][row + 1][column],
                  &c = field[slice][row][column + 1], &s = field[slice + 1][row][column];
  const double m00 = r.x + 1 - d.x, m01 = c.x - d.x, m02 = s.x - d.x;
  const double m10 = r.y - d.y, m11 = c.y + 1 - d.y, m12 = s.y - d.y;
  const double m20 = r.z - d.z, m21 = c.z - d.z, m22 = s.z + 1 - d.z;
  return float(m00 * (m11 * m22 - m12 * m21) - m10 * (m01 * m22 - m02 * m21) +
               m20 * (m01 * m12 - m02 * m11));
}

// Calls use(slice, row, column, volume change) for all voxels for which chosen(slice, row, column)
// is true, except those in the last row, column or slice. Prints the largest and smallest change.
// The calls come from several threads.
template <class Chosen, class Use>
void Jacobians(const Volume<Fvector3d> &field, Chosen chosen, Use use) {
  float largest = 0, smallest = 10000;
#pragma omp parallel for reduction(max : largest) reduction(min : smallest)
  for (int k = 0; k < field.slices() - 1; k++)
    for (int i = 0; i < field.rows() - 1; i++)
      for (int j = 0; j < field.columns() - 1; j++) {
        if (!chosen(k, i, j)) continue;
        const float change = volumeChange(field, k, i, j);
        use(k, i, j, change);
        if (change > largest) largest = change;
        if (change < smallest) smallest = change;
      }
  printf("max=%f  min=%f\n", largest, smallest);
}
