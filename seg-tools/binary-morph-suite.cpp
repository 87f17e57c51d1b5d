// Applies one of the mask routines, chosen by its code, to a binary volume.
#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

constexpr char options[] =
    " <input_file> <output_file>\n"
    "\t -t <int>               : type of operation, 0: Opening, by dilation; \n"
    "                                                     1: Closing, by erosion; \n"
    "                                                     2: region growing; \n"
    "                                                     3: filling hole in 3D; \n"
    "                                                     4: filling hole in 2D views\n"
    "                                                     5: remove noise\n"
    "\t -r <int>               : radius for opening or closing (default: 3)\n"
    "\t -l <float>             : filled share of the surroundings, from which holes are filled and "
    "noise is kept (default: 0.3)\n"
    "\t -d <int>,<int>         : image XY dimension (default: 256,256)\n"
    "\t -v <float>             : Z thickness (default: 1.5)\n"
    "\t -n <int>               : volume threshold for region growing (default: 300)\n"
    "\t -m <int>               : neighbor size for region growing (default: 3)\n"
    "\t -g <int>               : growing for which plane (default: 1658)\n"
    "                                X_PLN: 11\n"
    "                                Y_PLN: 22\n"
    "                                Z_PLN: 33\n"
    "                                ALLPLN: 1658\n";

enum Operation { dilate, erode, growRegions, fillIn3D, fillIn2DViews, removeNoise, operations };

int main(int argc, char **argv) {
  const std::string usage = std::string("USAGE: ") + argv[0] + options;
  int operation = -1, radius = 3, rows = 256, columns = 256, minimum = 300;
  float level = 0.3;
  MaskTools tools;
  tools.sliceScale = 1.5;
  tools.nbrSize = 3;
  tools.GrowingOnPlan = ALLPLN;
  readCommandLine(argc, argv, 2, usage.c_str(),
                  {{'t', &operation, 0},
                   {'r', &radius, 0},
                   {'d', &rows, &columns},
                   {'v', &tools.sliceScale},
                   {'n', &minimum},
                   {'m', &tools.nbrSize, 1},
                   {'g', &tools.GrowingOnPlan},
                   {'l', &level}});
  if (operation < 0) showUsage(usage.c_str());
  if (operation >= operations) fail("option -t: there is no operation %d", operation);
  requirePositive('d', rows, columns);
  requirePositive('v', tools.sliceScale);
  const char *input = argv[1], *output = argv[2];

  printf("operation = %d\n", operation);
  printf("radius = %d\n", radius);
  printf("image XY dimension: (%d, %d)", rows, columns);
  printf("image voxel Zthickness: %f\n", tools.sliceScale);
  printf("level = %f\n", level);

  auto mask = ReadImg<unsigned char>(input, rows, columns);
  for (unsigned char &voxel : mask) voxel = voxel ? 255 : 0;
  tools.content = contentExtent(mask, 0, 0, 0);
  const auto &[min, max] = tools.content;

  switch (operation) {
    case dilate:
      puts("Opening operation");
      tools.dilate(mask, radius);
      break;
    case erode:
      printf("Closing operation\n%s read ok\n", input);
      printf("bounding box: (%d, %d, %d) --> (%d, %d, %d)\n", min.x, min.y, min.z, max.x, max.y,
             max.z);
      tools.erode(mask, radius);
      break;
    case growRegions:
      tools.region_growing(mask, 255, minimum);
      break;
    case fillIn3D:
      puts("Closing operation 3D");
      tools.FillConcaveRegionsInBinary3DImage(mask, radius, level);
      break;
    case fillIn2DViews:
      puts("closing according to 2d views");
      tools.FillConcaveRegionsInBinary3DImageBy2dViews(mask, radius, level);
      break;
    case removeNoise:
      tools.RemovingNoisesInBinary3DImage(mask, radius, level);
      break;
  }
  WriteImg(output, mask);
}
