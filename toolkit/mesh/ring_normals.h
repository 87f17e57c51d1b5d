// Normals of a mesh without its triangles, when each row of neighbours runs around its vertex.
#pragma once

#include "lib/mesh/mesh_files.h"

// Unit normals from the triangles between each neighbour and the next one; a vertex without a
// direction gets 0.
std::vector<Fvector3d> find_norms(const std::vector<Fvector3d> &positions,
                                  const NeighbourRows &neighbours);
