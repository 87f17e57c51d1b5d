// Enlarges a volume about a point.
#pragma once

#include <cstdio>
#include <vector>

#include "lib/volume/trilinear.h"

// Moves `center` (x is the row, y the column, z the slice) to the middle of the volume, and
// enlarges everything around it by one factor within slices and one across them. Does not
// interpolate. Positions outside the input give 0.
template <class T>
Volume<T> Scale3DImageByResampling(const Volume<T> &volume, const Fvector3d &center,
                                   float XY_Enlarge, float Z_THICKINK) {
  printf("\n\n\nXY_Enlarge=%f  Z_Enlarge=%f\n", XY_Enlarge, Z_THICKINK);
  printf("center.x=%f center.y=%f center.z=%f\n", center.x, center.y, center.z);
  const auto sources = [](float middle, float factor, int n) {
    std::vector<int> indices(n);
    for (int i = 0; i < n; i++) indices[i] = truncatedIndex(middle + (i - n / 2) / factor, n);
    return indices;
  };
  const std::vector<int> rows = sources(center.x, XY_Enlarge, volume.rows()),
                         columns = sources(center.y, XY_Enlarge, volume.columns()),
                         slices = sources(center.z, Z_THICKINK, volume.slices());
  auto result = Volume<T>::like(volume);
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++) {
      if (slices[k] < 0 || rows[i] < 0) continue;
      const T *source = volume[slices[k]][rows[i]];
      for (int j = 0; j < volume.columns(); j++)
        if (columns[j] >= 0) result[k][i][j] = source[columns[j]];
    }
  return result;
}

// Sets each voxel to the interpolated value of the input at position source(voxel).
template <class T, class Source>
Volume<T> interpolatedFrom(const Volume<T> &volume, Source source) {
  auto result = Volume<T>::like(volume);
#pragma omp parallel for
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++) {
        const Fvector3d p = source(Ivector3d{i, j, k});
        result[k][i][j] = InterpolatedIntensity(volume, p.x, p.y, p.z);
      }
  return result;
}

// The same as Scale3DImageByResampling, but with interpolation.
template <class T>
Volume<T> Scale3DImageByLinearInterpolation(const Volume<T> &volume, const Fvector3d &center,
                                            float XY_Enlarge, float Z_Enlarge) {
  printf("XY_Enlarge=%f  Z_Enlarge=%f\n", XY_Enlarge, Z_Enlarge);
  printf("center.x=%f center.y=%f center.z=%f\n", center.x, center.y, center.z);
  return interpolatedFrom(volume, [&](const Ivector3d &p) {
    return Fvector3d{center.x + (p.x - volume.rows() / 2) / XY_Enlarge,
                     center.y + (p.y - volume.columns() / 2) / XY_Enlarge,
                     center.z + (p.z - volume.slices() / 2) / Z_Enlarge};
  });
}
