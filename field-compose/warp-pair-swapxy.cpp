// Combines two deformation fields whose grids may differ: every voxel of the first field's grid is
// carried by the first field, then by the second.
#include "field-compose/fields.h"
#include "field-compose/options.h"

using namespace fieldcompose;

const char usage[] =
    "This program synthesizes two deformation fields\n"
    "\n"
    "warp-pair-swapxy inputdeformationfield1 inputdeformationfield2 outputdeformationfield "
    "[-d X,Y,Z] [-e X,Y,Z] [-S]\n"
    "\n"
    "-d X,Y,Z size of the first deformation field, default is 256,256,124\n"
    "\n"
    "-e X,Y,Z size of the second deformation field, default is 256,256,124\n"
    "\n"
    "-S for VORMEX field, optional\n"
    "Questions and faults: see the project's README\n";

int main(int argc, char **argv) {
  GridSize firstSize, secondSize;
  bool exchange = false;
  readCommandLine(argc, argv, 3, usage,
                  {sizeOption('d', &firstSize, usage),
                   sizeOption('e', &secondSize, usage),
                   {'S', &exchange},
                   unknownOption()});
  // A size that is given serves both fields.
  if (firstSize.x == 0) firstSize = secondSize.x ? secondSize : GridSize{256, 256, 124};
  if (secondSize.x == 0) secondSize = firstSize;

  deformationfield first = new_deformationfield(firstSize.x, firstSize.y, firstSize.z);
  deformationfield second = new_deformationfield(secondSize.x, secondSize.y, secondSize.z);
  read_deformationfield_with_switch(first, argv[1], exchange);
  read_deformationfield_with_switch(second, argv[2], exchange);
  compose(first, second, first, wholeCellsOnly);
  write_deformationfield_with_switch(first, argv[3], exchange);
}
