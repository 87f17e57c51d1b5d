// Boxes around the content of volumes, histograms, masks and gradients.
#pragma once

#include "toolkit/xyz/volumes.h"

namespace xyz {

// The box around all voxels that are not 0, with a margin of 4 voxels within the volume. An empty
// volume has the upper bounds -1.
Box get_a_smaller_size(const dbox &d);
// A margin of 2 below the lowest y.
Box get_a_smaller_size_bbox(const bbox &b);
// The shorter of x and y is widened to the other, even beyond the volume.
Box get_a_smaller_size_bbox_samexysize(const bbox &b);

// The mean absolute difference where one of the two is above 0.
float image_similarity(const dbox &a, const dbox &b);

// Cubes with the number of the ring around the centre in each voxel, 1 at the centre, 0 outside the
// sphere. The second puts the centre this far from the cube's.
bbox generate_rotation_invariant_mask(int size);
bbox generate_rotation_invariant_mask_shift(int size, int sx, int sy, int sz);

// The share of voxels with each whole value from 0, halves rounded up. Values without a bin are not
// counted. The masked forms leave out voxels where the mask is 0.
signal calculate_histogram_bbox(const bbox &b);
signal calculate_histogram(const dbox &d);
signal calculate_histogram_mask(const dbox &d, const bbox &mask);
signal calculate_histogram_mask128(const dbox &d, const bbox &mask);
// Into an array of 256.
void calculate_histogram_bbox_void(const bbox &b, float *histogram);
void calculate_histogram_void(const dbox &d, float *histogram);

// The squared distance.
float vec_dist2(const float *a, const float *b, int n);

// The length of the gradient; 0 on the faces.
dbox calculate_3d_gradient_dd(const dbox &d);
// The share of voxels with each pair of value (row) and gradient (column), where the mask is above
// 0.
image histogram_gi(const dbox &d, const dbox &mask);
// 255 where half of the 5 x 5 x 5 voxels around are 0, less the further from it.
dbox calculate_brainboundary(const dbox &d);

}  // namespace xyz
