// Boxes around the content of volumes, histograms, masks and gradients.
#pragma once

#include "toolkit/xyz/volumes.h"

namespace xyz {

// The box around all non-zero voxels, with a margin of 4 voxels, clipped to the volume. If all
// voxels are 0, the upper bounds are -1.
Box get_a_smaller_size(const dbox &d);
// The same, but the margin below the smallest y is only 2 voxels.
Box get_a_smaller_size_bbox(const bbox &b);
// Like get_a_smaller_size, but extends the shorter of the x and y sides to the length of the longer
// one, if necessary beyond the volume.
Box get_a_smaller_size_bbox_samexysize(const bbox &b);

// Mean absolute difference of the voxels at which either volume is above 0.
float image_similarity(const dbox &a, const dbox &b);

// Cubes in which each voxel contains the number of its ring around the centre: 1 at the centre, 0
// outside the sphere. The second function shifts the centre by (sx, sy, sz).
bbox generate_rotation_invariant_mask(int size);
bbox generate_rotation_invariant_mask_shift(int size, int sx, int sy, int sz);

// Histograms: the fraction of voxels with each integer value from 0 up. Values are rounded, halves
// up. Values without a bin are ignored, and so are voxels where the mask is 0.
signal calculate_histogram_bbox(const bbox &b);
signal calculate_histogram(const dbox &d);
signal calculate_histogram_mask(const dbox &d, const bbox &mask);
signal calculate_histogram_mask128(const dbox &d, const bbox &mask);
// The same, written to an array of 256 floats.
void calculate_histogram_bbox_void(const bbox &b, float *histogram);
void calculate_histogram_void(const dbox &d, float *histogram);

// Squared Euclidean distance.
float vec_dist2(const float *a, const float *b, int n);

// Magnitude of the gradient; 0 on the faces of the volume.
dbox calculate_3d_gradient_dd(const dbox &d);
// Joint histogram of intensity (row) and gradient magnitude (column), over the voxels where the
// mask is above 0.
image histogram_gi(const dbox &d, const dbox &mask);
// Shows how close each voxel is to the brain's boundary: 255 if half of the 5 x 5 x 5 voxels around
// it are 0, falling linearly to 0 if none or all of them are 0.
dbox calculate_brainboundary(const dbox &d);

}  // namespace xyz
