// Writes the vertices of a text isosurface as a point list.
#include "lib/mesh/text_surface.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

// Reads the vertices of a surface, puts their coordinates in row, column, slice order and writes
// them as one binary block, without a count in front. A surface without vertices ends the program
// before the output is opened.
int main(int argc, char **argv) {
  bool ReverseOrder = true;
  readOptionLines(argc, argv, 2,
                  "<isosurface_file> <output_CD_file>\n\tWrites row, column and slice of each "
                  "vertex, as 32-bit floats.",
                  {Option('u', &ReverseOrder, false)});
  printf(" ReverseOrder=%d\n", ReverseOrder);
  const std::vector<Fvector3d> points =
      rowsFirst(readTextSurface(argv[1], TextForm::standard, false).vertices);
  if (points.empty()) fail("%s: the surface has no vertices", argv[1]);
  printf("current_ver=%d\nfile read!\n", int(points.size()));
  OutputFile list(argv[2]);
  list.write(points.data(), points.size());
  list.close();
  return 0;
}
