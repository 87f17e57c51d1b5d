// Takes a plane out of a volume.
#pragma once

#include "lib/volume/volume.h"

// Returns the plane as a volume of one slice. With axis 'x' it contains row `index` of every slice,
// with 'y' column `index` of every slice; each slice gives one row of the result. With 'z' it is
// slice `index` itself.
template <class T>
Volume<T> planeOf(const Volume<T> &volume, char axis, int index) {
  Volume<T> plane(axis == 'z' ? volume.rows() : volume.slices(),
                  axis == 'y' ? volume.rows() : volume.columns(), 1);
  for (int p = 0; p < plane.rows(); p++)
    for (int q = 0; q < plane.columns(); q++)
      plane[0][p][q] = axis == 'x'   ? volume[p][index][q]
                       : axis == 'y' ? volume[p][q][index]
                                     : volume[index][p][q];
  return plane;
}
