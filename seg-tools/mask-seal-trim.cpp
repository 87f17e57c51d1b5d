// Two programs for binary masks: mask-gap-seal closes gaps and holes, mask-spur-trim removes spurs.
#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

constexpr char usage[] = "USAGE: " PROGRAM
                         " <input_file> <output_file>\n"
                         "\t -n <int>               : the radial size (3)\n"
#if SEALS
                         "\t -T <int>               : the size to extend (default: 0)\n"
#endif
    ;

int main(int argc, char **argv) {
  int radius = 3, extension = 0;
  readCommandLine(argc, argv, 2, usage, {{'n', &radius, 1}, {'T', &extension, 0}});
  if (extension == INT_MAX) fail("option -T: %d voxels are too many", extension);
  printf("nbrSize=%d    OutExtend=%d\n", radius, extension);

  auto mask = ReadImg<unsigned char>(argv[1], 256, 256);
  MaskTools tools;
  tools.content = wholeVolume(mask);
  tools.sliceScale = 1.5;
  if (SEALS) {
    tools.dilate(mask, radius);
    tools.erode(mask, radius);
    tools.dilate(mask, extension + 1);
  } else {
    tools.erode(mask, radius);
    tools.dilate(mask, radius);
  }
  WriteImg(argv[2], mask);
}
