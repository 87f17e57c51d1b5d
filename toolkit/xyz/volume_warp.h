// Volumes carried by deformation fields. A field sends voxel p to p + f(p); the volumes have its
// sizes.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// Backwards: each voxel takes the source's value at its target.

// Interpolated. The first leaves out displacements of 100 voxels and more.
dbox volume_transform(const dbox &source, const deformationfield &f);
void volume_transform_interpolation(const dbox &source, const deformationfield &f, dbox &out);
// The nearest voxel; voxels whose target lies outside keep their value.
void volume_transform_nointerpolation(const dbox &source, const deformationfield &f, dbox &out);
// The nearest voxel, or the one on the face before it, for all voxels within one of V's content;
// the rest of V becomes 0.
void volume_transformation(dbox &V, const dbox &source, const deformationfield &f);

// Forwards: each voxel of the source is pushed to its target. Labels are 0 (background), 10 (CSF),
// 50 (ventricles), 150 (grey matter) and 250 (white matter).

// Labels to the nearest voxel, where a lower one replaces a higher one; then the neighbourhood
// decides between 150 and 10.
dbox volume_transform_forward(const dbox &source, const deformationfield &f);
// Values spread over the eight voxels around the target. Voxels that nothing reaches are filled
// from their neighbours; a source of at most five different values is taken for labels.
dbox volume_transform_forward_splat(const dbox &source, const deformationfield &f);
// Without filling; `labels` turns the values into labels, 50 counting as 10.
dbox volume_transform_forward_splat_simple(const dbox &source, const deformationfield &f,
                                           bool labels);

}  // namespace xyz
