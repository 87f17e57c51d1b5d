// Converts a float volume to bytes: its minimum becomes 0, its maximum 255.
#include <cstdio>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

int main(int argc, char **argv) {
  int rows = 256, columns = 256;
  readOptionLines(
      argc, argv, 2,
      "<input, 32-bit floats> <output>\n\tThe minimum of the input becomes 0, its maximum 255.",
      {{'d', "number of rows and columns in each slice", &rows, &columns}});
  const char *input = argv[1], *output = argv[2];

  printf("Reading input image < %s >\n", input);
  const auto volume = ReadImg<float>(input, rows, columns);
  printf("Input image size (%d, %d, %d)\n", rows, columns, volume.slices());

  // The whole volume must be included before the first voxel is converted, because each byte
  // depends on both limits.
  ValueRange<float> range;
  range.include(volume);
  // Integers read as floats are almost always huge or tiny.
  const float extent = range.max - range.min;
  // A constant volume has extent 0 and gets no warning.
  if (extent > 1e30f || (extent > 0 && extent < 1e-20f))
    warn("%s: has voxels from %g to %g; check that all voxels are floats", input, range.min,
         range.max);
  // The share runs from 0 at the minimum to 1 at the maximum, and fractions of the byte are cut
  // off. With a range from -10 to 30, voxel 10 has share 0.5, and 127.5 becomes 127.
  const auto bytes = stretchToBytes(volume, [=](float voxel) {
    const float share = (voxel - range.min) / (range.max - range.min);
    return truncateToVoxel<unsigned char>(share * 255.0);
  });

  printf("write image < %s > \n", output);
  WriteImg(output, bytes);
}
