// A volume as patches see it. A patch is a cube of voxels in the order slice, row, column; outside
// the volume the border voxels repeat.
#pragma once

#include <algorithm>

#include "label-fusion/lane_sums.h"
#include "lib/volume/extent.h"

// Takes the mean off and divides by the standard deviation, if there is any.
void NormalizePatch(float *patch, int length);

class PatchImage {
 public:
  // Answers for patches whose centres lie at most `margin` from the extent, and for as many further
  // columns as there are lanes.
  template <class T>
  PatchImage(const Volume<T> &image, const Extent &extent, int margin, int radius);

  int patchLength() const { return (2 * radius_ + 1) * (2 * radius_ + 1) * (2 * radius_ + 1); }

  // Pointers to the value at a position; those of the next columns follow.
  const float *voxel(int slice, int row, int column) const {
    return at(voxels_, slice, row, column);
  }
  // Of the patch around a position the mean, the variance, and the standard deviation, which is 1
  // for a constant patch.
  const float *mean(const Ivector3d &p) const { return at(means_, p.z, p.x, p.y); }
  const float *variance(const Ivector3d &p) const { return at(variances_, p.z, p.x, p.y); }
  const float *deviation(const Ivector3d &p) const { return at(deviations_, p.z, p.x, p.y); }

  void copyPatch(const Ivector3d &centre, bool normalised, float *patch) const;

 private:
  void measurePatches();
  const float *at(const Volume<float> &volume, int slice, int row, int column) const {
    return &volume[slice - first_.z][row - first_.x][column - first_.y];
  }

  int radius_;
  Ivector3d first_;  // the position of the volumes' first voxel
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
