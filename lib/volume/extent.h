// Bounding box and centre of a volume's content, and boxes cut out of volumes.
// In all vectors, x is the row, y the column and z the slice.
#pragma once

#include <algorithm>

#include "lib/volume/volume.h"

struct Extent {
  Ivector3d min, max;  // inclusive
};

// Returns the smallest box that contains all voxels for which counts(voxel) is true. If there are
// none, min is `noMin` and max is `noMax` on every axis.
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

// Returns the smallest box that contains all voxels above the threshold.
template <class T>
Extent contentExtent(const Volume<T> &volume, int threshold, int noMin, int noMax) {
  return extentWhere(volume, noMin, noMax, [=](T voxel) { return voxel > threshold; });
}

// The sums are integers, so only the mean is rounded, even for large objects.
struct Centroid {
  Lvector3d sum = {0, 0, 0};
  long weight = 0;  // number of voxels, if all have weight 1

  void add(const Ivector3d &p, int voxelWeight = 1) {
    sum.x += long(voxelWeight) * p.x;
    sum.y += long(voxelWeight) * p.y;
    sum.z += long(voxelWeight) * p.z;
    weight += voxelWeight;
  }
  bool empty() const { return weight == 0; }
  // NaN if no voxel was added.
  Fvector3d mean() const {
    const double all = weight;
    return {float(sum.x / all), float(sum.y / all), float(sum.z / all)};
  }
};

// Returns the centroid of the voxels above the threshold.
template <class T>
Centroid contentCentroid(const Volume<T> &volume, int threshold) {
  Centroid centroid;
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        if (volume[k][i][j] > threshold) centroid.add({i, j, k});
  return centroid;
}

// Cuts out a box whose first row, column and slice are given by `corner`. Voxels outside the volume
// are 0.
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
