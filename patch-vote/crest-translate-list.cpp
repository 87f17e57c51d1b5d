// Shifts a set of points so that it matches another one.
#include "lib/program/arguments.h"
#include "lib/program/files.h"
#include "patch-vote/point_alignment.h"

int main(int argc, char **argv) {
  printForHelp(pointFormat);
  printForHelp(crestIsStraight);
  requireArguments(argc, argv, 3,
                   "Arguments Missing. \nUsage:  crest-translate-list  fixedPointsFile  "
                   "movingPointsFile alignedMovingPointSetTxtFile\n");
  // Only the moving points are written, in the order in which the alignment holds them, each with
  // the same shift added.
  const Alignment alignment = alignPointFiles(argv[1], argv[2]);
  OutputFile list(argv[3]);
  for (const Point &point : alignment.moving)
    list.print("%g %g %g\n", float(point[0] + alignment.shift[0]),
               float(point[1] + alignment.shift[1]), float(point[2] + alignment.shift[2]));
  list.close();
  return 0;
}
