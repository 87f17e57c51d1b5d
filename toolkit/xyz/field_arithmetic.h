// Composition, differences, inverses and volume changes of deformation fields.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// Moves by a, then by b, which may have another grid.
void add_deformationfield(const deformationfield &a, const deformationfield &b,
                          deformationfield &out);

// a - b
void minus_deformationfield(const deformationfield &a, const deformationfield &b,
                            deformationfield &out);

// The field from the targets of b to the targets of a, spread over the grid nodes around the
// targets of b. Writes the weights of the nodes to "test.img".
void subtract_deformationfield(const deformationfield &a, const deformationfield &b,
                               deformationfield &out);
// The same within these bounds, which are themselves excluded.
void subtract_deformationfield_smallsize(const deformationfield &a, const deformationfield &b,
                                         deformationfield &out, int x0, int x1, int y0, int y1,
                                         int z0, int z1);

// Approximate inverse in one pass: each voxel gets the mean of the reversed displacements that end
// there.
deformationfield inverse_deformationfield(const deformationfield &f);

// Jacobian determinant of p -> p + f(p). Prints its minimum and maximum as integers.
void Calculate_Jakobian(const deformationfield &f, dbox &J);

}  // namespace xyz
