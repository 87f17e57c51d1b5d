// Surfaces as text, as isosurface tools write them: the number of vertices, the vertices (column,
// row, slice), the number of triangles, their corners. White space is free. The other form has both
// numbers in front.
#pragma once

#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"

enum class TextForm { standard, countsFirst };

// The numbers as they stand: coordinates in the text's order, corners counted from 0 or from 1.
struct TextSurface {
  std::vector<Fvector3d> vertices;
  Faces faces;
  int faceCount = 0;  // as the text tells it, as far as that was read
};

// Unless `withFaces` is set, triangles are not read and may be missing. A text that ends early or
// has the other form ends the program.
TextSurface readTextSurface(const std::string &path, TextForm form = TextForm::standard,
                            bool withFaces = true);

// The text's (column, row, slice) as (row, column, slice).
std::vector<Fvector3d> rowsFirst(std::vector<Fvector3d> vertices);

// Makes the corners count from 0: takes 1 away, and then the smallest corner, at most 10000.
// Returns the smallest one.
int countCornersFromZero(Faces &faces);
