// Where the content of a volume lies: the voxels above a threshold.
// In the vectors x is the row, y the column, z the slice.
#pragma once

#include <algorithm>

#include "libvolume/volume_alloc.h"

struct Extent {
  Ivector3d min, max;
};

// An empty volume has `noMin` and `noMax` on every axis.
template <class T>
Extent contentExtent(const Volume<T> &volume, int threshold, int noMin, int noMax) {
  Extent extent;
  bool found = false;
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++) {
      const T *row = volume[k][i];
      int first = 0, last = volume.columns() - 1;
      while (first <= last && !(row[first] > threshold)) first++;
      if (first > last) continue;
      while (!(row[last] > threshold)) last--;
      if (!found) extent = {{i, first, k}, {i, last, k}};
      found = true;
      extent.min.x = std::min(extent.min.x, i);
      extent.max.x = std::max(extent.max.x, i);
      extent.min.y = std::min(extent.min.y, first);
      extent.max.y = std::max(extent.max.y, last);
      extent.max.z = k;
    }
  if (!found) extent = {{noMin, noMin, noMin}, {noMax, noMax, noMax}};
  return extent;
}

// The sums are added in file order and single precision. On large objects that loses digits, and
// the centroids that the programs print and use include the loss.
struct Centroid {
  Fvector3d sum = {0, 0, 0};
  float count = 0;

  bool empty() const { return count == 0; }
  Fvector3d mean() const { return {sum.x / count, sum.y / count, sum.z / count}; }
};

template <class T>
Centroid contentCentroid(const Volume<T> &volume, int threshold) {
  Centroid centroid;
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        if (volume[k][i][j] > threshold) {
          centroid.sum.x += i;
          centroid.sum.y += j;
          centroid.sum.z += k;
          centroid.count += 1;
        }
  return centroid;
}
