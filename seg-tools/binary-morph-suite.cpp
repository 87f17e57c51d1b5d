// Dilates, erodes, fills or cleans a binary mask.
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
        "operation, required: 0 dilate, 1 erode, 2 remove small regions, 3 fill holes and inlets, "
        "4 the same plane by plane along each axis, 5 remove noise",
        {"<int>", ""}},
       {'r', "radius, in voxels; -t 0 and 1 reach one voxel less, along the axes only", &radius, 0},
       {'l',
        "-t 3 and 4 fill a voxel if more than this fraction of its neighbourhood is foreground; "
        "use 0.5, or they also enlarge the mask. -t 5 clears a voxel if less than this is "
        "foreground",
        &level},
       {'d', "number of rows and columns in each slice", &rows, &columns},
       {'v', "slice spacing divided by voxel width", &tools.sliceScale},
       {'n', "with -t 2: remove regions with fewer voxels", &minimum},
       {'m', "with -t 2: voxels up to this distance apart along an axis belong to the same region",
        &tools.nbrSize},
       {'g',
        "with -t 2: limit regions to planes of constant row (11), column (22) or slice (33); other "
        "values don't limit them",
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
