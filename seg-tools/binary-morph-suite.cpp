// Dilates, erodes, fills or cleans a binary mask.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

// The values are the numbers given with -t, and `operations` is their count, 6. The operations
// that use `level` must stay together at the end, because readCommandLine selects them with a
// single comparison.
enum Operation { dilate, erode, growRegions, fillIn3D, fillIn2DViews, removeNoise, operations };

// An operation of -1 means that -t was not given; 0 can't serve for this, because it selects
// dilation.
struct Settings {
  int operation = -1, radius = 3, rows = 256, columns = 256, minimum = 300;
  float level = 0.3;
  MaskTools tools;
};

void readCommandLine(int argc, char **argv, Settings &s) {
  // These defaults must be set before the options are read, or they would overwrite the values
  // from the command line.
  s.tools.sliceScale = 1.5;
  s.tools.nbrSize = 3;
  s.tools.GrowingOnPlan = ALLPLN;
  // The usage text is kept because a missing -t is only noticed after the options have been read.
  const std::string usage = readOptionLines(
      argc, argv, 2,
      "<input_file> <output_file>\n\tAll voxels above 0 belong to the mask. In the result, the "
      "mask is 255.",
      {{Option('t', &s.operation, 0),
        "operation, required: 0 dilate, 1 erode, 2 remove small regions, 3 fill holes and "
        "indentations, 4 like 3, but plane by plane along each axis, 5 remove noise",
        {"<int>", ""}},
       {'r',
        "radius of the neighbourhood, in voxels; to dilate or erode by n voxels along the axes, "
        "but not diagonally, give n + 1 and -v 1",
        &s.radius, 0},
       {'l',
        "with -t 3 and 4: fill voxels if more than this fraction of their neighbourhood is "
        "foreground; values below 0.5 enlarge the mask. With -t 5: clear voxels if less is "
        "foreground. The fraction is only exact with -v 1",
        &s.level},
       {'d', "number of rows and columns in each slice", &s.rows, &s.columns},
       {'v', "slice spacing divided by voxel width", &s.tools.sliceScale},
       {'n', "with -t 2: remove regions with fewer than this many voxels", &s.minimum},
       {'m', "with -t 2: voxels up to this distance apart along an axis belong to the same region",
        &s.tools.nbrSize},
       {'g',
        "with -t 2: limit regions to planes of constant row (11), column (22) or slice (33); other "
        "values don't limit them",
        &s.tools.GrowingOnPlan}});
  if (s.operation < 0) showUsage(usage.c_str());
  if (s.operation >= operations) fail("option -t: there is no operation %d", s.operation);
  // Only the setting that the chosen operation depends on is checked: the voxel distance for
  // regions, the slice spacing for all others.
  if (s.operation == growRegions)
    requirePositive('m', s.tools.nbrSize);
  else
    requirePositive('v', s.tools.sliceScale);
  // Covers operations 3, 4 and 5. Dilation, erosion and region growing ignore the level, so a
  // value out of range doesn't matter to them.
  if (s.operation >= fillIn3D) requireFraction('l', s.level);

  printf("operation = %d\n", s.operation);
  printf("radius = %d\n", s.radius);
  printf("image XY dimension: (%d, %d)", s.rows, s.columns);
  printf("image voxel Zthickness: %f\n", s.tools.sliceScale);
  printf("level = %f\n", s.level);
}

// Changes the mask in place. `input` is only needed for the log.
void apply(const Settings &s, const char *input, Mask &mask) {
  // These refer to the extent that main stores in the tools before the call; here they are only
  // printed.
  const auto &[min, max] = s.tools.content;
  switch (s.operation) {
    case dilate:
      puts("Opening operation");
      s.tools.dilate(mask, s.radius);
      break;
    case erode:
      printf("Closing operation\n%s read ok\n", input);
      printf("bounding box: (%d, %d, %d) --> (%d, %d, %d)\n", min.x, min.y, min.z, max.x, max.y,
             max.z);
      s.tools.erode(mask, s.radius);
      break;
    case growRegions:
      // 255 is the value that main has given to all voxels of the mask.
      s.tools.region_growing(mask, 255, s.minimum);
      break;
    case fillIn3D:
      puts("Closing operation 3D");
      s.tools.FillConcaveRegionsInBinary3DImage(mask, s.radius, s.level);
      break;
    case fillIn2DViews:
      puts("closing according to 2d views");
      s.tools.FillConcaveRegionsInBinary3DImageBy2dViews(mask, s.radius, s.level);
      break;
    case removeNoise:
      // The level works in the opposite sense here: raising it clears more voxels, while in the
      // two filling operations it fills fewer.
      s.tools.RemovingNoisesInBinary3DImage(mask, s.radius, s.level);
      break;
  }
}

int main(int argc, char **argv) {
  Settings settings;
  readCommandLine(argc, argv, settings);
  const char *input = argv[1], *output = argv[2];
  Mask mask = ReadImg<unsigned char>(input, settings.rows, settings.columns);
  // Any label counts as foreground, so 1 and 7 both become 255. This has to happen before the
  // operations run, since region growing is given 255.
  for (unsigned char &voxel : mask) voxel = voxel ? 255 : 0;
  // The extent describes the mask as it was read and is not updated here after the operation.
  settings.tools.content = contentExtent(mask, 0, 0, 0);
  apply(settings, input, mask);
  writeResult(output, mask);
}
