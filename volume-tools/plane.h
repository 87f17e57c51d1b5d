// One plane of a volume as an image.
#pragma once

#include "lib/volume/volume.h"

// The plane as a volume of one slice. Along 'x' it is one row of every slice, along 'y' one column,
// both with a line for each slice; along 'z' it is a slice.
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
