// Prints the smallest and largest voxel of a volume.
#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/stretch.h"

constexpr char usage[] =
    "\n"
    "USAGE: value-span-probe  <input_file> \n"
    "\t -d <int,int, int>             : input image's dimensions at X and Y, Z,  "
    "default:256,256,124\n"
    "\t -t <int>                      : input image's data type: 0-unsigned char, 1-unsigned "
    "short \n"
    "\t \n"
    "\t Notice:  get the min-maximum value of the image print out as \"min-max\"\n"
    "\n";

template <class T>
void printSpan(const char *input, int rows, int columns, int slices) {
  ValueRange<T> range;
  range.include(ReadImg<T>(input, rows, columns, slices));
  printf("%d-%d\n", range.min, range.max);
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256, slices = 124, type = 0;
  readCommandLine(argc, argv, 1, usage, {{'d', &rows, &columns, &slices}, {'t', &type, 0}});
  requirePositive('d', rows, columns, slices);
  if (type > 1) fail("option -t: there is no voxel type %d", type);
  (type == 0 ? printSpan<unsigned char> : printSpan<unsigned short>)(argv[1], rows, columns,
                                                                     slices);
}
