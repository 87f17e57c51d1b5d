// The vertex colour file: one number for each vertex of a mesh, or three (red, green, blue).
// Several programs write it under one name in the working folder, and the last one wins.
#pragma once

#include <vector>

#include "lib/numeric/vectors.h"

constexpr char vertexColourFile[] = "Boundary.Strong.Color";

void writeVertexColours(const std::vector<float> &values);
void writeVertexColours(const std::vector<Fvector3d> &colours);

// One number a vertex. What a short file lacks is 0; a file of colours is read all the same, with a
// warning.
std::vector<float> readVertexValues(int vertices);

// Empty when the file holds one number a vertex.
std::vector<Fvector3d> readVertexColours(int vertices);
