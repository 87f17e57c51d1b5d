// Two programs for binary masks: mask-gap-seal closes gaps and holes, mask-spur-trim removes spurs.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

int main(int argc, char **argv) {
  int radius = 3, extension = 0;
  OptionLine extend('T', "extend the result by so many voxels", &extension, 0);
  // The other program only prints it, whatever it is.
  if (!SEALS) extend = Option('T', [&](const char *value) { readNumbers(value, &extension); });
  readOptionLines(argc, argv, 2, "<input_file> <output_file>" + slicesOf256,
                  {{'n', "dilate and erode by one voxel less than this", &radius, 1}, extend});
  printf("nbrSize=%d    OutExtend=%d\n", radius, extension);

  auto mask = ReadImg<unsigned char>(argv[1], 256, 256);
  MaskTools tools;
  tools.content = wholeVolume(mask);
  tools.sliceScale = 1.5;
  if (SEALS) {
    tools.dilate(mask, radius);
    tools.erode(mask, radius);
    tools.dilate(mask, std::min(extension, INT_MAX - 1) + 1);
  } else {
    tools.erode(mask, radius);
    tools.dilate(mask, radius);
  }
  WriteImg(argv[2], mask);
}
