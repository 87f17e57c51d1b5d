// Animates the neighbourhood of each vertex, for programs that draw the surface.
#pragma once

#include <functional>
#include <iostream>

#include "lib/mesh/mesh_files.h"

// Asks for a number of rings and a maximum shift. Moves each vertex by every shift up to the
// maximum along each axis, and calls show() after each move. The rings around the vertex move with
// it, the outer ones less. Moved vertices have a brightness of 0.5, all others of 1. All positions
// are restored at the end.
void DisplayTheSelectPart(MeshVertices &mesh, std::vector<float> &brightness,
                          const std::function<void()> &show, std::istream &answers = std::cin);
