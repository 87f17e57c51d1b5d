// The vertex colour file contains one number per vertex of a mesh, or three (red, green, blue). The
// numbers range from 0 to 1. Several programs write it to the current folder under the same name,
// and each overwrites the previous file.
#pragma once

#include <vector>

#include "lib/numeric/vectors.h"

constexpr char vertexColourFile[] = "Boundary.Strong.Color";

void writeVertexColours(const std::vector<float> &values);
void writeVertexColours(const std::vector<Fvector3d> &colours);

// Reads one number per vertex. If the file is too short, the remaining values are 0. Prints a
// warning if the file contains colours or was written for a different number of vertices.
std::vector<float> readVertexValues(int vertices);

// Reads one colour per vertex. Returns an empty vector if the file has only one number per vertex.
// Prints a warning if the file was written for a different number of vertices.
std::vector<Fvector3d> readVertexColours(int vertices);
