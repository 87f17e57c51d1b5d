// Provides the patches of a volume, with their means and variances. A patch is a cube of voxels,
// stored by slice, row and column. Border voxels are repeated outside the volume.
#pragma once

#include <algorithm>

#include "label-fusion/lane_sums.h"
#include "lib/volume/extent.h"

// Subtracts the mean and divides by the standard deviation, unless that is 0.
void NormalizePatch(float *patch, int length);

class PatchImage {
 public:
  // Covers all patches whose centres are at most `margin` voxels outside the extent. The volumes
  // have laneCount extra columns, because that many values are read at once.
  template <class T>
  PatchImage(const Volume<T> &image, const Extent &extent, int margin, int radius);

  int patchLength() const { return (2 * radius_ + 1) * (2 * radius_ + 1) * (2 * radius_ + 1); }

  // The next four functions return a pointer to the value at a position. The values of the next
  // columns follow it.
  const float *voxel(int slice, int row, int column) const {
    return at(voxels_, {row, column, slice});
  }
  // Mean, variance and standard deviation of the patch around a position. For a constant patch, the
  // standard deviation is given as 1, because it is used as a divisor.
  const float *mean(const Ivector3d &p) const { return at(means_, p); }
  const float *variance(const Ivector3d &p) const { return at(variances_, p); }
  const float *deviation(const Ivector3d &p) const { return at(deviations_, p); }

  void copyPatch(const Ivector3d &centre, bool normalised, float *patch) const;

 private:
  void measurePatches();
  const float *at(const Volume<float> &volume, const Ivector3d &p) const {
    return &volume[p - first_];
  }

  int radius_;
  Ivector3d first_;  // position of the first voxel of the volumes below
  Volume<float> voxels_, means_, variances_, deviations_;
};

template <class T>
PatchImage::PatchImage(const Volume<T> &image, const Extent &extent, int margin, int radius)
    : radius_(radius) {
  const int frame = margin + radius;
  first_ = {extent.min.x - frame, extent.min.y - frame, extent.min.z - frame};
  voxels_ = Volume<float>(extent.max.x + frame + 1 - first_.x,
                          extent.max.y + frame + 1 - first_.y + laneCount,
                          extent.max.z + frame + 1 - first_.z);
#pragma omp parallel for
  for (int k = 0; k < voxels_.slices(); k++)
    for (int i = 0; i < voxels_.rows(); i++) {
      const T *row = image[std::clamp(first_.z + k, 0, image.slices() - 1)]
                          [std::clamp(first_.x + i, 0, image.rows() - 1)];
      for (int j = 0; j < voxels_.columns(); j++)
        voxels_[k][i][j] = row[std::clamp(first_.y + j, 0, image.columns() - 1)];
    }
  measurePatches();
}
