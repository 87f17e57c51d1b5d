// Converts a volume of unsigned 16-bit voxels to bytes: its minimum becomes 0, its maximum 255.
#include <cstdio>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

int main(int argc, char **argv) {
  int rows = 256, columns = 256;
  readOptionLines(
      argc, argv, 2,
      "<input, unsigned 16-bit> <output>\n\tThe minimum of the input becomes 0, its maximum 255.",
      {{'d', "number of rows and columns in each slice", &rows, &columns}});
  const char *input = argv[1], *output = argv[2];

  const auto volume = ReadImg<unsigned short>(input, rows, columns);
  printf("dim: (%d, %d, %d)\n", rows, columns, volume.slices());

  ValueRange<unsigned short> range;
  range.include(volume);
  printf("intensity range for %s: (%f, %f)\n", input, double(range.min), double(range.max));

  // Dividing by the integer difference in double keeps the fraction; only the finished scale is
  // rounded to float.
  const float scale = 255.0 / (range.max - range.min);
  // Adding 0.5 before the fraction is cut off rounds to the nearest byte. With a range from 100 to
  // 1120 the scale is 0.25: voxel 105 gives 1.25 and becomes 1, voxel 107 gives 1.75 and becomes
  // 2.
  const auto bytes = stretchToBytes(volume, [=](unsigned short voxel) {
    const float stretched = scale * (voxel - range.min);
    return limitToVoxel<unsigned char>(stretched + 0.5);
  });

  printf("writing %s\n", output);
  WriteImg(output, bytes);
}
