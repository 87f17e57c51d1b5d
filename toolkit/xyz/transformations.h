// Affine transformations of volumes, their files, and the matrices of FSL's flirt.
#pragma once

#include "lib/field/affine_file.h"
#include "toolkit/xyz/matrices.h"
#include "toolkit/xyz/volumes.h"

namespace xyz {

// Maps q to center2 + M (q - center1), in voxels, where q is (column, row, slice). The
// programs of this collection read the same files as a different map: see lib/field/affine_file.h.
using transformation = AffineFile;

inline transformation new_transformation() {
  return {};
}
void read_transformation(transformation &t, const std::string &path);
void write_transformation(const std::string &path, const transformation &t);
void display_transformation(const transformation &t);

// Reads the text matrix that flirt writes, in millimetres.
void read_transformation_fsl(transformation &t, const std::string &path);
// Converts a transformation read by read_transformation_fsl to voxels of 0.9375 x 0.9375 x 1.5 mm,
// relative to the centre of an image of this size.
void adjust_fsl_transform_to_myformat(transformation &t, int nx, int ny, int nz);

// t + M v
Fvector3d fpoint_affine_transform(const DenseMatrix &M, const Fvector3d &t, const Fvector3d &v);

// Resamples the source: each voxel of the destination takes the value at its transformed position
// or, with `inverse`, at its position under the inverse transformation. Interpolates, or takes the
// nearest voxel.
void perform_global_image_transformation(const bbox &source, bbox &destination, bool inverse,
                                         bool interpolation, const transformation &t);

// Files of 32-bit floats: the numbers of rows and columns, then the elements row by row.
void write_matrix(const DenseMatrix &M, const std::string &path);
DenseMatrix read_matrix(const std::string &path);
constexpr auto copy_matrix = Copy_Mat;

}  // namespace xyz
