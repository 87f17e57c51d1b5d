/*
 * Computes the mean, variance and deviation of the patch around each position once, so that a
 * search can read them for many neighbouring patches at a time. Single patches are copied out on
 * request, and normalised with the same formulas and order of terms as the stored values. The
 * voxels must be filled in before the measuring starts.
 */
#include "label-fusion/patch_image.h"

#include <cmath>

void NormalizePatch(float *patch, int length) {
  float sum = 0, squares = 0;
  for (int i = 0; i < length; i++) sum += patch[i];
  const float mean = sum / length;
  for (int i = 0; i < length; i++) squares += (patch[i] - mean) * (patch[i] - mean);
  const float deviation = std::sqrt(squares / length);
  // The values 1 and 3 have mean 2 and deviation 1, and become -1 and 1. A patch of only 5s is
  // divided by 1 and becomes all 0.
  for (int i = 0; i < length; i++) patch[i] = (patch[i] - mean) / (deviation > 0 ? deviation : 1);
}

void PatchImage::measurePatches() {
  means_ = Volume<float>::like(voxels_);
  variances_ = Volume<float>::like(voxels_);
  deviations_ = Volume<float>::like(voxels_);
  // `columns` counts the patches that fit in a row: 20 columns and radius 2 leave 16 centres, in
  // columns 2 to 17.
  const int side = 2 * radius_ + 1, columns = voxels_.columns() - 2 * radius_;
  // Adds up a whole row of patches at once. The terms of each patch are added in their normal
  // order.
  auto addPatches = [&](int k, int i, float *sums, auto term) {
    for (int slice = k - radius_; slice <= k + radius_; slice++)
      for (int row = i - radius_; row <= i + radius_; row++)
        for (int column = 0; column < side; column++)
          for (int j = 0; j < columns; j++) sums[j] += term(voxels_[slice][row][column + j], j);
  };
#pragma omp parallel for
  for (int k = radius_; k < voxels_.slices() - radius_; k++)
    for (int i = radius_; i < voxels_.rows() - radius_; i++) {
      float *means = means_[k][i] + radius_, *variances = variances_[k][i] + radius_;
      addPatches(k, i, means, [](float value, int) { return value; });
      // The means must be final before the next pass, which subtracts them.
      for (int j = 0; j < columns; j++) means[j] /= patchLength();
      addPatches(k, i, variances,
                 [&](float value, int j) { return (value - means[j]) * (value - means[j]); });
      for (int j = 0; j < columns; j++) {
        variances[j] /= patchLength();
        const float deviation = std::sqrt(variances[j]);
        // Only the divisor is replaced by 1; variances_ keeps the 0 of a constant patch.
        deviations_[k][i][radius_ + j] = deviation > 0 ? deviation : 1;
      }
    }
}

// The centre is a position in the original image, and `patch` needs room for patchLength() values,
// such as 27 for radius 1.
void PatchImage::copyPatch(const Ivector3d &centre, bool normalised, float *patch) const {
  const int side = 2 * radius_ + 1;
  float *next = patch;
  for (int slice = centre.z - radius_; slice <= centre.z + radius_; slice++)
    for (int row = centre.x - radius_; row <= centre.x + radius_; row++, next += side)
      std::copy_n(voxel(slice, row, centre.y - radius_), side, next);
  if (normalised) NormalizePatch(patch, patchLength());
}
