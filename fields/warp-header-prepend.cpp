// Converts a bare field file to a sized one.
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"

// Passes the slice side, 256 unless -X changes it, to the reader that accepts either form, and
// writes the field it returns to the output.
int main(int argc, char **argv) {
  int side = 256;
  readOptionLines(argc, argv, 2, "<Input VectorField> <Output VectorField with sizes>",
                  {{'X', "width and height of the slices, in voxels", &side}});
  printf("image_size=%d\n", side);
  puts("\n\nSave 3D deformation field as 4D deformation ...");
  WriteDeformationField(argv[2], ReadFieldOfEitherForm(argv[1], side));
  return 0;
}
