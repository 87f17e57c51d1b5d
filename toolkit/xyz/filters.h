// Gaussian filters, sampling at real positions, and Haar wavelets on volumes.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// exp(-x^2 / 2 s^2)
float Gaussian_1d(float x, float s);
// The normal density at the offset (i, j, k), and the same with the value 1 at offset 0. Both are 1
// when s is 0.
float Gaussian(int i, int j, int k, float s);
float Gaussian_Similarity(int i, int j, int k, float s);

// The volume at 1/1, 1/2 or 1/4 of its resolution (power 0, 1, 2), smoothed when sigma is above 0.
dbox subsampling_dbox(const dbox &d, int power, float sigma);

// A Gaussian whose sum is 1, for voxels of vx * vy * vz, in an odd number of voxels along each
// axis.
dbox generate_3d_gaussian_mask(float sigma, float vx, float vy, float vz);
// Fills the volume with a Gaussian that is 1 at the voxel (cx, cy, cz).
void generate_3d_gaussian_image(dbox &d, int cx, int cy, int cz, float sigma, float vx, float vy,
                                float vz);

// The correlation of the volume with the mask; 0 wherever the voxels under the mask do not have a
// sum above 0.
dbox filtering_dbox_with_mask(const dbox &d, const dbox &mask);

// Replaces each voxel by the mean of its neighbourhood, in which it counts twice. Voxels on the
// faces become 0.
void smooth_dbox(dbox &d);

// The trilinear value at a position; 0 outside and on the last column, row and slice.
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

// One level of the orthonormal Haar transform of the voxels from (x0, y0, z0) to below (x1, y1,
// z1): sums in the first half of each axis, differences in the second. The inverse undoes it for
// even sides.
void wt_3d_base_same(dbox &d, int x0, int x1, int y0, int y1, int z0, int z1);
void iwt_3d_base_same(dbox &d, int x0, int x1, int y0, int y1, int z0, int z1);

}  // namespace xyz
