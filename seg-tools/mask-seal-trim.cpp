// Compiled as two programs for binary masks: mask-gap-seal closes gaps and holes, mask-spur-trim
// removes thin spurs.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

int main(int argc, char **argv) {
  int radius = 3, extension = 0;
  OptionLine extend('T',
                    "at the end, enlarge the mask along the axes by this number of voxels; if it "
                    "is above 2, by fewer voxels across slices",
                    &extension, 0);
  // mask-spur-trim accepts any value and only prints it.
  if (!SEALS) extend = Option('T', [&](const char *value) { readNumbers(value, &extension); });
  readOptionLines(argc, argv, 2,
                  "<input_file> <output_file>" + slicesOf256 +
                      (SEALS ? "" : " The mask must use 0 and 255, not 0 and 1."),
                  {{'n',
                    SEALS ? "dilate, then erode, along the axes by one voxel less than this "
                            "number; across slices, it can be fewer"
                          : "erode, then dilate, along the axes by one voxel less than this "
                            "number; across slices, it can be fewer",
                    &radius, 1},
                   extend});
  printf("nbrSize=%d    OutExtend=%d\n", radius, extension);

  auto mask = ReadImg<unsigned char>(argv[1], 256, 256);
  MaskTools tools;
  // The whole volume is declared as content, so no part of the mask is left out of the operations.
  tools.content = wholeVolume(mask);
  // Distances across slices are divided by this: 3 voxels within a slice correspond to 2 slices.
  tools.sliceScale = 1.5;
  if (SEALS) {
    // Dilating first closes narrow gaps, and eroding by the same radius then takes back the growth
    // at the outside.
    tools.dilate(mask, radius);
    tools.erode(mask, radius);
    // A radius reaches one voxel less than its number, hence the 1: extension 0 adds nothing. The
    // limit keeps the addition from overflowing.
    tools.dilate(mask, std::min(extension, INT_MAX - 1) + 1);
  } else {
    // Here erosion comes first, so thin parts vanish and the dilation can only regrow what is
    // left.
    tools.erode(mask, radius);
    tools.dilate(mask, radius);
  }
  writeResult(argv[2], mask);
}
