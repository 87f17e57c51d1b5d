// Computes vertex normals without a list of triangles. The neighbours of each vertex must be stored
// in order around the vertex.
#pragma once

#include "lib/mesh/mesh_files.h"

// Returns the mean normal of the triangles that each vertex forms with two consecutive neighbours,
// scaled to length 1. It points to the side from which the neighbours run clockwise. Normals are 0
// if the mean is 0.
std::vector<Fvector3d> find_norms(const std::vector<Fvector3d> &positions,
                                  const NeighbourRows &neighbours);
