// Composition, differences, inverses and volume changes of deformation fields.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// Combines two fields: moves each voxel by a, then by b. The fields may have different sizes.
void add_deformationfield(const deformationfield &a, const deformationfield &b,
                          deformationfield &out);

// a - b
void minus_deformationfield(const deformationfield &a, const deformationfield &b,
                            deformationfield &out);

// Computes a field that maps the targets of b to the targets of a. If b moves a voxel to q and a
// moves the same voxel to p, the grid nodes around q are moved to p; each node takes a weighted
// mean of all such displacements. Writes the total weights to "test.img".
void subtract_deformationfield(const deformationfield &a, const deformationfield &b,
                               deformationfield &out);
// The same, but only for voxels strictly between these bounds.
void subtract_deformationfield_smallsize(const deformationfield &a, const deformationfield &b,
                                         deformationfield &out, int x0, int x1, int y0, int y1,
                                         int z0, int z1);

// Approximate inverse in one pass: each voxel gets the mean of all displacements that end at this
// voxel, with the opposite sign, or 0 if there are none.
deformationfield inverse_deformationfield(const deformationfield &f);

// Jacobian determinant of p -> p + f(p). Prints its maximum, or 0 if that is greater, and its
// minimum, or 1 if that is less. Both are truncated to integers.
void Calculate_Jakobian(const deformationfield &f, dbox &J);

}  // namespace xyz
