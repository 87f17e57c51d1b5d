// Float volume to bytes, its own range stretched onto 0 .. 255.
#include <cstdio>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

constexpr char usage[] =
    "\n"
    "USAGE: scaled-8bit-export <input_file> <output_file> \n"
    "\t -d <int,int>         : input image's dimensions at X and Y,  default:256,256\n"
    "\t \n"
    "\t \n"
    "\t Notice:  This program is use to transform float to byte, minimum to 0 and maximum to 255\n"
    "\t Example: scaled-8bit-export L1.img L1_byte.img\n"
    "\n";

int main(int argc, char **argv) {
  int rows = 256, columns = 256;
  readCommandLine(argc, argv, 2, usage, {{'d', &rows, &columns}});
  const char *input = argv[1], *output = argv[2];

  printf("Reading input image < %s >\n", input);
  const auto volume = ReadImg<float>(input, rows, columns);
  printf("Input image size (%d, %d, %d)\n", rows, columns, volume.slices());

  ValueRange<float> range;
  range.include(volume);
  const auto bytes = stretchToBytes(volume, [=](float voxel) {
    const float share = (voxel - range.min) / (range.max - range.min);
    return truncateToVoxel<unsigned char>(share * 255.0);
  });

  printf("write image < %s > \n", output);
  WriteImg(output, bytes);
}
