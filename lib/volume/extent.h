// Where the content of a volume lies, and boxes cut out of volumes.
// In the vectors x is the row, y the column, z the slice.
#pragma once

#include <algorithm>

#include "lib/volume/volume.h"

struct Extent {
  Ivector3d min, max;  // both included
};

// The box around the voxels that counts(voxel) picks, with `noMin` and `noMax` on every axis when
// there are none.
template <class T, class Counts>
Extent extentWhere(const Volume<T> &volume, int noMin, int noMax, Counts counts) {
  Extent extent;
  bool found = false;
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++) {
      const T *row = volume[k][i];
      int first = 0, last = volume.columns() - 1;
      while (first <= last && !counts(row[first])) first++;
      if (first > last) continue;
      while (!counts(row[last])) last--;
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

// The box around the voxels above a threshold.
template <class T>
Extent contentExtent(const Volume<T> &volume, int threshold, int noMin, int noMax) {
  return extentWhere(volume, noMin, noMax, [=](T voxel) { return voxel > threshold; });
}

// The sums are whole numbers, so that only the mean is rounded, however large the object.
struct Centroid {
  Lvector3d sum = {0, 0, 0};
  long weight = 0;  // the number of voxels when all weigh the same

  void add(const Ivector3d &p, int voxelWeight = 1) {
    sum.x += long(voxelWeight) * p.x;
    sum.y += long(voxelWeight) * p.y;
    sum.z += long(voxelWeight) * p.z;
    weight += voxelWeight;
  }
  bool empty() const { return weight == 0; }
  // Not-a-number when it is empty.
  Fvector3d mean() const {
    const double all = weight;
    return {float(sum.x / all), float(sum.y / all), float(sum.z / all)};
  }
};

// The centre of the voxels above a threshold.
template <class T>
Centroid contentCentroid(const Volume<T> &volume, int threshold) {
  Centroid centroid;
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        if (volume[k][i][j] > threshold) centroid.add({i, j, k});
  return centroid;
}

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
