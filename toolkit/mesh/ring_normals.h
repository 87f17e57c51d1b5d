// Normals of a mesh without a list of its triangles. The neighbours of each vertex must be stored
// in order around it.
#pragma once

#include "lib/mesh/mesh_files.h"

// Unit normals, averaged over the triangles that a vertex forms with two consecutive neighbours; 0
// if the average has no direction.
std::vector<Fvector3d> find_norms(const std::vector<Fvector3d> &positions,
                                  const NeighbourRows &neighbours);
