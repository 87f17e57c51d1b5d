// Gaussian filters, interpolation and Haar wavelets for volumes.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// exp(-x^2 / 2 s^2)
float Gaussian_1d(float x, float s);
// Gaussian at the offset (i, j, k): Gaussian() is the normal density, Gaussian_Similarity() is 1 at
// offset 0. Both are 1 if s is 0.
float Gaussian(int i, int j, int k, float s);
float Gaussian_Similarity(int i, int j, int k, float s);

// The volume at 1/1, 1/2 or 1/4 of its resolution (power 0, 1, 2), smoothed first if sigma is not
// 0.
dbox subsampling_dbox(const dbox &d, int power, float sigma);

// A Gaussian mask whose weights sum to 1, for voxels of size vx * vy * vz. It has an odd number of
// voxels along each axis.
dbox generate_3d_gaussian_mask(float sigma, float vx, float vy, float vz);
// Fills the volume with a Gaussian that is 1 at the voxel (cx, cy, cz).
void generate_3d_gaussian_image(dbox &d, int cx, int cy, int cz, float sigma, float vx, float vy,
                                float vz);

// Correlation of the volume with the mask; 0 where the voxels under the mask have a sum of 0 or
// less.
dbox filtering_dbox_with_mask(const dbox &d, const dbox &mask);

// Replaces each voxel with the mean of its 3 x 3 x 3 neighbourhood, in which the voxel itself has
// double weight. Voxels on the faces become 0.
void smooth_dbox(dbox &d);

// Trilinear interpolation at a position; 0 outside and on the last column, row and slice.
template <class T>
float interpolate(const Volume<T> &volume, float x, float y, float z) {
  const Cell cell = locate(y, x, z, volume, wholeCellsOnly);
  if (cell.kind == Cell::outside) return 0;
  const float fx = cell.columnFraction, fy = cell.rowFraction, fz = cell.sliceFraction;
  const auto inSlice = [&](int slice) {
    const T *here = &volume[slice][cell.row][cell.column];
    const T *next = &volume[slice][cell.row + 1][cell.column];
    return (next[0] * (1 - fx) + next[1] * fx) * fy +
           (here[0] * (1 - fx) + here[1] * fx) * (1 - fy);
  };
  return inSlice(cell.slice + 1) * fz + inSlice(cell.slice) * (1 - fz);
}
constexpr auto interpolate_dbox = interpolate<float>;
constexpr auto interpolate_bbox = interpolate<unsigned char>;

// One level of the orthonormal Haar transform of the voxels x0 <= x < x1, y0 <= y < y1, z0 <= z <
// z1: sums in the first half of each axis, differences in the second. iwt_3d_base_same inverts it
// if all sides are even.
void wt_3d_base_same(dbox &d, int x0, int x1, int y0, int y1, int z0, int z1);
void iwt_3d_base_same(dbox &d, int x0, int x1, int y0, int y1, int z0, int z1);

}  // namespace xyz
