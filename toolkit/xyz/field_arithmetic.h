// Differences, inverses and volume changes of deformation fields.
#pragma once

#include "toolkit/xyz/fields.h"

namespace xyz {

// Carries by a, then by b, which may have another grid.
void add_deformationfield(const deformationfield &a, const deformationfield &b,
                          deformationfield &out);

// a - b
void minus_deformationfield(const deformationfield &a, const deformationfield &b,
                            deformationfield &out);

// The field that carries each node reached by b to the position reached by a: targets are spread
// over the nodes around them. Writes the nodes' weights to "test.img".
void subtract_deformationfield(const deformationfield &a, const deformationfield &b,
                               deformationfield &out);
// The same between these bounds, which are themselves left out.
void subtract_deformationfield_smallsize(const deformationfield &a, const deformationfield &b,
                                         deformationfield &out, int x0, int x1, int y0, int y1,
                                         int z0, int z1);

// An approximation in one pass: each voxel gets the mean of what was carried onto it.
deformationfield inverse_deformationfield(const deformationfield &f);

// The determinant of the derivative of p -> p + f(p). Prints the extremes as whole numbers.
void Calculate_Jakobian(const deformationfield &f, dbox &J);

}  // namespace xyz
