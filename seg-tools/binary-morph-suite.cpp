// Applies one of the mask routines, chosen by its code, to a binary volume.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

enum Operation { dilate, erode, growRegions, fillIn3D, fillIn2DViews, removeNoise, operations };

int main(int argc, char **argv) {
  int operation = -1, radius = 3, rows = 256, columns = 256, minimum = 300;
  float level = 0.3;
  MaskTools tools;
  tools.sliceScale = 1.5;
  tools.nbrSize = 3;
  tools.GrowingOnPlan = ALLPLN;
  const std::string usage = readOptionLines(
      argc, argv, 2, "<input_file> <output_file>",
      {{Option('t', &operation, 0),
        "0 dilate, 1 erode, 2 remove small regions, 3 fill holes and bays, 4 the same in the "
        "planes of each axis, 5 remove noise; must be given",
        {"<int>", ""}},
       {'r', "radius in voxels; -t 0 and 1 reach one less, along the axes only", &radius, 0},
       {'l',
        "3 and 4 fill where more than this share of the surroundings is filled; 5 clears where "
        "less is",
        &level},
       {'d', "rows and columns of a slice", &rows, &columns},
       {'v', "distance of the slices by the width of a voxel", &tools.sliceScale},
       {'n', "2 removes regions with fewer voxels", &minimum},
       {'m', "voxels at most so far apart belong to one region", &tools.nbrSize},
       {'g', "regions lie within one row (11), column (22) or slice (33), or anywhere",
        &tools.GrowingOnPlan}});
  if (operation < 0) showUsage(usage.c_str());
  if (operation >= operations) fail("option -t: there is no operation %d", operation);
  if (operation == growRegions)
    requirePositive('m', tools.nbrSize);
  else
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
