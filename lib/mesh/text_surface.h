// Surfaces in text files, as written by isosurface tools: the number of vertices, the vertices
// (column, row, slice), the number of triangles, and their corners. Numbers are separated by any
// white space. A second form has both numbers at the start.
#pragma once

#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"

enum class TextForm { standard, countsFirst };

// The numbers as they are in the text: coordinates as (column, row, slice), corners counted from 0
// or from 1.
struct TextSurface {
  std::vector<Fvector3d> vertices;
  Faces faces;
  int faceCount = 0;  // as given in the text; 0 if it was not read
};

// Unless `withFaces` is set, triangles are not read and may be missing. A text that ends early or
// has the other form ends the program.
TextSurface readTextSurface(const std::string &path, TextForm form = TextForm::standard,
                            bool withFaces = true);

// Converts the text's (column, row, slice) to (row, column, slice).
std::vector<Fvector3d> rowsFirst(std::vector<Fvector3d> vertices);

// Renumbers the corners so that the smallest one is 0 (subtracts 10001 at most). Returns the
// smallest corner minus 1: 0 if the text counts from 1, -1 if it counts from 0.
int countCornersFromZero(Faces &faces);
