// Writes slices of an image file as separate images, using the external program plane-cut-single.
#include "lib/program/arguments.h"
#include "lib/program/command_table.h"
#include "lib/program/fail.h"

int main(int argc, char **argv) {
  requireArguments(argc, argv, 5,
                   "Usage: \n%s input3DImageFile  output2DImageFilePrefix \n"
                   " LowerSliceNumber UpperSliceNumber Direction(X=0,Y=1,Z=2)\n");
  const int lower = toInteger(argv[3]), upper = toInteger(argv[4]);
  if (upper < lower) fail("%d to %d is not a range of slices", lower, upper);
  runSteps({{"",
             {count("i", lower, upper, "i-1", -1)},
             {{"plane-cut-single <volume> <output>_S<i>.img <i-1> <direction>"}}}},
           {{"volume", argv[1]}, {"output", argv[2]}, {"direction", argv[5]}});
}
