// Surfaces in text files, as written by isosurface tools: the number of vertices, the vertices
// (column, row, slice), the number of triangles, and their corners. Numbers are separated by any
// white space. A second form has both counts at the start.
#pragma once

#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"

enum class TextForm { standard, countsFirst };

// The surface exactly as in the file: coordinates are (column, row, slice), and corners are counted
// from 0 or from 1.
struct TextSurface {
  std::vector<Fvector3d> vertices;
  Faces faces;
  int faceCount = 0;  // as given in the file; 0 if it was not read
};

// Reads the vertices and, if `withFaces` is set, the triangles; otherwise the file need not contain
// any triangles. Ends the program if the file ends early, or if it is in the other form.
TextSurface readTextSurface(const std::string &path, TextForm form = TextForm::standard,
                            bool withFaces = true);

// Converts vertices from (column, row, slice) to (row, column, slice).
std::vector<Fvector3d> rowsFirst(std::vector<Fvector3d> vertices);

// Shifts the vertex indices of all faces so that the lowest one is 0, but subtracts 10001 at most.
// Returns the lowest original index minus 1: 0 if the file counts from 1, -1 if it counts from 0.
int countCornersFromZero(Faces &faces);
