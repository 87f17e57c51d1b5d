// Colours an error map and writes one byte volume each for red, green and blue.
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/stretch.h"

// Converts an error to a colour. The colours range from white (255, no error) through blue, cyan,
// yellow, red and dark red to black (0, the largest error).
UCvector3d color(unsigned char voxel) {
  const int level = (255.0 - voxel) / 255.0 * 64.0;
  if (level <= 4) return {255, 255, 255};
  if (level == 64) return {0, 0, 0};
  auto rising = [=](int from) -> unsigned char { return 255 * (0.0625 * (level - from) + 0.0625); };
  auto falling = [=](int from) -> unsigned char { return 255 * (1 - 0.0625 * (level - from)); };
  if (level < 8) return {0, 0, rising(-8)};
  if (level < 24) return {0, rising(8), 255};
  if (level < 40) return {rising(24), 255, falling(24)};
  if (level < 56) return {255, falling(40), 0};
  return {falling(56), 0, 0};
}

int main(int argc, char **argv) {
  readOptionLines(
      argc, argv, 2,
      "<error map> <output>\n\tWrites <output>.red, <output>.green and <output>.blue.\n\tIn the "
      "error map, 255 means no error, and 0 the largest error (black); 236 to 255 are white. First "
      "invert the maps of volume-difference -d, with volume-calc-byte -i." +
          slicesOf256,
      {ignoredOption('n', true)});
  const std::string input = argv[1], output = argv[2];

  puts(argv[1]);
  const auto errors = ReadImg<unsigned char>(input, 256, 256);
  puts("write r,g,b images ...");
  WriteImg(output + ".red", stretchToBytes(errors, [](auto voxel) { return color(voxel).x; }));
  WriteImg(output + ".green", stretchToBytes(errors, [](auto voxel) { return color(voxel).y; }));
  WriteImg(output + ".blue", stretchToBytes(errors, [](auto voxel) { return color(voxel).z; }));
}
