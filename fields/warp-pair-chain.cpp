// Composes two fields on the same grid.
#include "fields/chain.h"

namespace {

// Reads two fields of one square size, composes them in memory and writes the result. The field
// from the second file is the one that chain changes in place, while the one from the first file
// stays constant as `next`. So the order in that call is the reverse of the order on the command
// line.
const char usage[] =
    "This program composites two deformation fields.\n"
    "\n"
    "warp-pair-chain input_deformationfield1 input_deformationfield2 output_deformationfield "
    "-d X,Y,Z\n"
    "\n"
    "The result warps a volume as if by the first field, then by the second. The first field "
    "counts as 0 outside the grid.\n"
    "-d X,Y,Z size of the fields, required: number of rows, columns and slices; slices must be "
    "square\n"
    "\n";

}  // namespace

int main(int argc, char **argv) {
  FieldSize size;
  readCommandLine(argc, argv, 3, usage, {sizeOption('d', &size, usage)}, warnAboutUnknownOption);
  if (size.x != size.y) warn("option -d: slices must be square, not %d x %d", size.x, size.y);
  // Without -d, x is still 0 and is stopped here.
  if (size.x < 1 || size.x != size.y) showUsage(usage);
  const char *first = argv[1], *second = argv[2], *output = argv[3];
  puts("begin program");
  printf("input1: %s\ninput2: %s\noutput: %s\n", first, second, output);
  printf("deformation size: %d, %d, %d\n", size.x, size.y, size.z);

  puts("Reading deformation 1...");
  const Volume<Fvector3d> next = ReadField(first, size.x, size.z);
  puts("Reading deformation 2...");
  Volume<Fvector3d> field = ReadField(second, size.x, size.z);
  puts("Compositing deformations...");
  CellRules rules;
  // This makes the first field count as 0 outside the grid, as the usage text promises.
  rules.extrapolate = false;
  chain(field, next, rules);
  writeChain(output, field);
  puts("-DONE-");
}
