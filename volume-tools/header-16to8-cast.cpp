// Skips a header and converts the signed 16-bit volume after it to bytes.
#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/byte_order.h"
#include "volume-tools/stretch.h"

// An integer option that prints its value as soon as it is read.
OptionLine echoed(char letter, const char *meaning, int *target, int atLeast, const char *name) {
  // The lambda reads the target when it runs, so it prints the parsed value and not the default.
  // It keeps only the pointer, so the variable must outlive the parsing.
  return {followedBy({letter, target, atLeast}, [=] { printf("%s=%d\n", name, *target); }), meaning,
          textOf(target)};
}

int main(int argc, char **argv) {
  // A givenMax of 0 means that -M was not used, as the option accepts only values from 1.
  int x_size = 256, y_size = 256, head = 0, givenMax = 0;
  bool scale = false, swap = false;
  readOptionLines(
      argc, argv, 2, "<input, signed 16-bit> <output>",
      {echoed('x', "number of rows in each slice", &x_size, 1, "x_size"),
       echoed('y', "number of columns in each slice", &y_size, 1, "y_size"),
       echoed('h', "size of the file's header, in bytes", &head, 0, "head"),
       {'S', "swap the bytes of each voxel, for files in big-endian byte order", &swap},
       {'s',
        "scale intensities so that the largest becomes 255 and negative ones 0; by default, only "
        "the low bytes are kept",
        &scale},
       {Option('M', &givenMax, 1),
        "scale intensities so that this value becomes 255; larger values are capped at 255",
        {"<int>", ""}}},
      UnknownOption::showsUsage);
  const char *input = argv[1], *output = argv[2];

  puts("Determining File size");
  auto volume = ReadImg<short>(input, x_size, y_size, slicesByLength, head);
  printf("Z_SIZE=%d\nReading File: %s\n", volume.slices(), input);
  // Must come before the search for the extremes, which would otherwise see wrong values: on a
  // little-endian machine, a big-endian 1 reads as 256.
  if (swap) flipByteOrder(volume.data(), sizeof(short), volume.size());

  const auto [lowest, highest] = std::minmax_element(volume.begin(), volume.end());
  // The lower bound of 0 keeps the divisor from becoming negative, which would turn negative
  // voxels into positive results.
  const double max = std::max<short>(0, *highest);
  if ((*lowest < 0 || *highest > 255) && !scale && !givenMax)
    warn("%s: only the low bytes of intensities below 0 and above 255 are kept; use -s", input);
  // -M takes precedence over -s. With -M 1000, a voxel of 200 becomes 51, and 2000 gives 510,
  // which is capped at 255. Without either option, the cast keeps the low byte: 300 becomes 44 and
  // -1 becomes 255.
  WriteImg(output, stretchToBytes(volume, [=](short voxel) {
             if (givenMax) return limitToVoxel<unsigned char>(float(voxel * 255.0 / givenMax));
             if (scale) return limitToVoxel<unsigned char>(voxel * 255.0 / max);
             return (unsigned char)voxel;
           }));
}
