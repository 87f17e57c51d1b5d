// Chains two deformation fields: every voxel is carried by the second field, then by the first.
#include "field-compose/fields.h"
#include "field-compose/options.h"
#include "lib/field/field_files.h"

using namespace fieldcompose;

const char usage[] =
    "This program composites two deformation fields.\n"
    "\n"
    "warp-pair-chain input_deformationfield1 input_deformationfield2 output_deformationfield "
    "-d X,Y,Z\n"
    "\n";

int main(int argc, char **argv) {
  GridSize size;
  readCommandLine(argc, argv, 3, usage, {sizeOption('d', &size, usage), unknownOption()});
  // Slices are square: rows and columns are not told apart.
  if (size.x < 1 || size.x != size.y) showUsage(usage);
  const char *first = argv[1], *second = argv[2], *output = argv[3];
  puts("begin program");
  printf("input1: %s\ninput2: %s\noutput: %s\n", first, second, output);
  printf("deformation size: %d, %d, %d\n", size.x, size.y, size.z);

  puts("Reading deformation 1...");
  const Volume<Fvector3d> outer = ReadField(first, size.x, size.z);
  puts("Reading deformation 2...");
  Volume<Fvector3d> inner = ReadField(second, size.x, size.z);
  puts("Compositing deformations...");
  compose(inner, outer, inner, cellsAndLastPlanes);
  write_deformationfield_with_switch(inner, output, false);
  puts("-DONE-");
}
