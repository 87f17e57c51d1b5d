// Turns a volume of signed 16-bit voxels, perhaps behind a header, into bytes.
#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/byte_order.h"
#include "volume-tools/stretch.h"

// An integer option whose value is printed as it is met.
OptionLine echoed(char letter, const char *meaning, int *target, int atLeast, const char *name) {
  return {followedBy({letter, target, atLeast}, [=] { printf("%s=%d\n", name, *target); }), meaning,
          textOf(target)};
}

int main(int argc, char **argv) {
  int x_size = 256, y_size = 256, head = 0, givenMax = 0;
  bool scale = false, swap = false;
  readOptionLines(
      argc, argv, 2, "<input> <output>",
      {echoed('x', "rows of a slice", &x_size, 1, "x_size"),
       echoed('y', "columns of a slice", &y_size, 1, "y_size"),
       echoed('h', "length of the file's header, in bytes", &head, 0, "head"),
       {'S', "the voxels have the other byte order", &swap},
       {'s', "stretch 0 to the largest voxel onto 0 to 255; else the low bytes are kept", &scale},
       {Option('M', &givenMax, 1), "stretch 0 to this value onto 0 to 255", {"<int>", ""}}},
      UnknownOption::showsUsage);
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
