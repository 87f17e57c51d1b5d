// Learns a shape model from samples that correspond vertex by vertex.
#pragma once

#include "lib/mesh/shape_model.h"

using Shape = std::vector<Fvector3d>;

// Needs at least three samples and prints its progress. `weights` contains one weight per vertex:
// the larger it is, the more the vertex influences the modes.
ShapeModel Training_3D_BasedOnEigenVector_ImprovedAgain(const std::vector<Shape> &samples,
                                                        const std::vector<float> &weights);
