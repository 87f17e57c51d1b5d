// The vertex colour file: one number per vertex of a mesh, or three (red, green, blue), from 0
// to 1. Several programs write it to the current folder under the same name; each replaces the file
// of the previous one.
#pragma once

#include <vector>

#include "lib/numeric/vectors.h"

constexpr char vertexColourFile[] = "Boundary.Strong.Color";

void writeVertexColours(const std::vector<float> &values);
void writeVertexColours(const std::vector<Fvector3d> &colours);

// Reads one number per vertex. If the file is too short, the remaining values are 0. A file of
// colours, or for another number of vertices, causes a warning.
std::vector<float> readVertexValues(int vertices);

// Reads one colour per vertex. Returns an empty vector if the file has only one number per vertex.
// A file for another number of vertices causes a warning.
std::vector<Fvector3d> readVertexColours(int vertices);
