// Learns a shape model from samples that correspond vertex by vertex.
#pragma once

#include "lib/mesh/shape_model.h"

using Shape = std::vector<Fvector3d>;

// Each vertex has a weight: the heavier it is, the more its movements decide what is typical.
// Tells how far it is. Needs three samples at least.
ShapeModel Training_3D_BasedOnEigenVector_ImprovedAgain(const std::vector<Shape> &samples,
                                                        const std::vector<float> &weights);
