// Boxes cut out of volumes.
#pragma once

#include <algorithm>

#include "libvolume/volume_alloc.h"

// The box that begins at this row (x), column (y) and slice (z). What reaches out of the volume
// is 0.
template <class T>
Volume<T> cutBox(const Volume<T> &volume, Ivector3d corner, int rows, int columns, int slices) {
  Volume<T> box(rows, columns, slices);
  const long long first = std::max(0LL, -(long long)corner.y);
  const long long last = std::min<long long>(columns, (long long)volume.columns() - corner.y);
  if (first >= last) return box;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++) {
      const long long slice = (long long)corner.z + k, row = (long long)corner.x + i;
      if (slice < 0 || slice >= volume.slices() || row < 0 || row >= volume.rows()) continue;
      const T *from = volume[slice][row];
      std::copy(from + corner.y + first, from + corner.y + last, box[k][i] + first);
    }
  return box;
}
