// Turns a volume of signed 16-bit voxels, perhaps behind a header, into bytes.
#include <algorithm>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/byte_order.h"
#include "volume-tools/stretch.h"

constexpr char usage[] =
    "\n"
    "Usage: header-16to8-cast input_file out_file \n"
    "\t-x (int): x_size \n"
    "\t-y (int): y_size\n"
    "\t-h (int): head of file \n"
    "\t -s: (sets the flag for scaling instead of truncating)\n"
    "\t-S: swap bytes\n"
    "\t-M (int): Max value to scale according to\n";
constexpr char optionUsage[] =
    "\n"
    "Usage: header-16to8-cast input_file -x x_size -y y_size -s (for scaling instead of "
    "truncating)\n";

// An integer option whose value is printed as it is met.
Option echoed(char letter, int *target, int atLeast, const char *name) {
  Option option(letter, target, atLeast);
  option.apply = [=, read = option.apply](const char *value) {
    read(value);
    printf("%s=%d\n", name, *target);
  };
  return option;
}

int main(int argc, char **argv) {
  int x_size = 256, y_size = 256, head = 0, givenMax = 0;
  bool scale = false, swap = false;
  readCommandLine(argc, argv, 2, usage,
                  {echoed('x', &x_size, 1, "x_size"),
                   echoed('y', &y_size, 1, "y_size"),
                   echoed('h', &head, 0, "head"),
                   {'s', &scale},
                   {'M', &givenMax, 1},
                   {'S', &swap},
                   {'?', [] { showUsage(optionUsage); }}});
  const char *input = argv[1], *output = argv[2];

  puts("Determining File size");
  auto volume = ReadImg<short>(input, x_size, y_size, slicesByLength, head);
  printf("Z_SIZE=%d\nReading File: %s\n", volume.slices(), input);
  if (swap) flipByteOrder(volume.data(), sizeof(short), volume.size());

  const double max = std::max<short>(0, *std::max_element(volume.begin(), volume.end()));
  WriteImg(output, stretchToBytes(volume, [=](short voxel) {
             if (givenMax) return limitToVoxel<unsigned char>(float(voxel * 255.0 / givenMax));
             if (scale) return limitToVoxel<unsigned char>(voxel * 255.0 / max);
             return (unsigned char)voxel;
           }));
}
