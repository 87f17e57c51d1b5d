// Writes slices of an image file as separate images, using the external program plane-cut-single.
#include "lib/program/arguments.h"
#include "lib/program/command_table.h"
#include "lib/program/fail.h"

int main(int argc, char **argv) {
  printForHelp(
      "Calls the external program plane-cut-single. The slices are perpendicular to the given axis "
      "and counted from 1: slice 7 becomes PREFIX_S7.img");
  requireArguments(argc, argv, 5,
                   "Usage: \n%s input3DImageFile  output2DImageFilePrefix \n"
                   " LowerSliceNumber UpperSliceNumber Direction(X=0,Y=1,Z=2)\n");
  const auto [first, last] = toSliceRange(argv[3], argv[4]);
  // The command gets i-1 as its slice number, so a first slice of 0 would ask for slice -1.
  if (first < 1) fail("slices are counted from 1, so there is no slice %d", first);
  const int direction = toInteger(argv[5]);
  if (direction < 0 || direction > 2) fail("the direction must be 0, 1 or 2, not %d", direction);
  // Runs the command once for each i from first to last. The file name keeps the number counted
  // from 1, while the program gets the one counted from 0: PREFIX_S7.img is cut from slice 6.
  runSteps({{"",
             {count("i", first, last, "i-1", -1)},
             {{"plane-cut-single <volume> <output>_S<i>.img <i-1> <direction>"}}}},
           {{"volume", argv[1]}, {"output", argv[2]}, {"direction", argv[5]}});
}
