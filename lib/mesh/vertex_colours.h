// The vertex colour file: one number for each vertex of a mesh, or three (red, green, blue).
// Several programs write it under one name in the working folder, and the last one wins.
#pragma once

#include <vector>

#include "lib/numeric/vectors.h"

constexpr char vertexColourFile[] = "Boundary.Strong.Color";

void writeVertexColours(const std::vector<float> &values);
void writeVertexColours(const std::vector<Fvector3d> &colours);

// One number per vertex; numbers missing at the end of a short file are 0. Colours, and a file for
// another number of vertices, are read as well, with a warning.
std::vector<float> readVertexValues(int vertices);

// Empty if the file holds one number per vertex. Warns if it is for another number of vertices.
std::vector<Fvector3d> readVertexColours(int vertices);
