// Shifts an image so that its landmarks match those of another image.
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "patch-vote/image_shift.h"
#include "patch-vote/point_alignment.h"

int main(int argc, char **argv) {
  printForHelp(pointFormat);
  printForHelp(
      "Both images must have the same voxel size. The result has the size of fixImage, and the "
      "origin and orientation of movingImage");
  printForHelp(crestIsStraight);
  requireArguments(argc, argv, 5,
                   "Arguments Missing. \nUsage:  " PROGRAM
                   "   fixedPointsFile  "
                   "movingPointsFile fixImage movingImage outputImage\n");
  // Of the alignment, only the shift is used below. It comes from the two point files alone, so
  // the images have no influence on it; they are first needed by shiftImage, which also gets the
  // name of the result.
  const Alignment alignment = alignPointFiles(argv[1], argv[2]);
  guarded({}, [&] { shiftImage(alignment.shift, argv[3], argv[4], argv[5], NEAREST); });
  return 0;
}
