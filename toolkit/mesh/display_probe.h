// Animates the neighbourhood of each vertex, for programs that draw the surface.
#pragma once

#include <functional>
#include <iostream>

#include "lib/mesh/mesh_files.h"

// Asks for a number of rings and the largest shift. Then moves each vertex and the rings around it
// through all shifts up to that one, and calls show() after each move. Moved vertices have the
// brightness 0.5, all others 1. All positions are restored at the end.
void DisplayTheSelectPart(MeshVertices &mesh, std::vector<float> &brightness,
                          const std::function<void()> &show, std::istream &answers = std::cin);
