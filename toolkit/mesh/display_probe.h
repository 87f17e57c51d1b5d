// Shows what belongs to the neighbourhood of each vertex, for programs that draw the surface.
#pragma once

#include <functional>
#include <iostream>

#include "lib/mesh/mesh_files.h"

// Asks how many rings to move and how far, then moves every vertex with its rings to and fro. Calls
// show() at each place; what is moved has the brightness 0.5 there, all else, and all in the
// end, 1.
void DisplayTheSelectPart(MeshVertices &mesh, std::vector<float> &brightness,
                          const std::function<void()> &show, std::istream &answers = std::cin);
