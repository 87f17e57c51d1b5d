// Warps volumes by deformation fields, which move voxel p to p + f(p). The volumes have the size of
// the field.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// Backward warping: each voxel takes the value of the source at its target.

// Interpolate the source. volume_transform also sets voxels with displacements of 100 voxels or
// more to 0.
dbox volume_transform(const dbox &source, const deformationfield &f);
void volume_transform_interpolation(const dbox &source, const deformationfield &f, dbox &out);
// Takes the nearest voxel. Voxels of `out` whose target lies outside the source keep their values.
void volume_transform_nointerpolation(const dbox &source, const deformationfield &f, dbox &out);
// Takes the nearest voxel, and clamps targets to the volume. Only computes those voxels of V that
// are not 0 or have a neighbour that is not 0; all others become 0.
void volume_transformation(dbox &V, const dbox &source, const deformationfield &f);

// Forward warping: each voxel of the source is moved to its target. Labels are 0 (background), 10
// (CSF), 50 (ventricles), 150 (grey matter) and 250 (white matter).

// Copies each label except background to the voxel nearest to its target, if the label there is
// higher. Afterwards, inner voxels with a displacement other than 0 and a label up to 150,
// including background, become 150 or 10, depending on the labels around them.
dbox volume_transform_forward(const dbox &source, const deformationfield &f);
// Distributes values over the eight voxels around the target, and fills gaps from their neighbours.
// If the source has at most five different values, the results are rounded to the nearest label.
dbox volume_transform_forward_splat(const dbox &source, const deformationfield &f);
// The same, but does not fill gaps. If `labels` is set, values are rounded to the nearest label,
// and 50 becomes 10.
dbox volume_transform_forward_splat_simple(const dbox &source, const deformationfield &f,
                                           bool labels);

}  // namespace xyz
