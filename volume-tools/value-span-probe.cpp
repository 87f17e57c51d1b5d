// Prints the minimum and maximum of a volume.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/stretch.h"

// Reads a volume with the voxel type chosen by -t and prints its lowest and highest voxel. Both
// instantiations of printSpan have the same signature, so main can pick one at run time and call
// it.
template <class T>
void printSpan(const char *input, int rows, int columns, int slices) {
  ValueRange<T> range;
  range.include(ReadImg<T>(input, rows, columns, slices));
  printf("%d-%d\n", range.min, range.max);
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256, slices = 124, type = 0;
  readOptionLines(argc, argv, 1, "<input>",
                  {{'d', "number of rows, columns and slices", &rows, &columns, &slices},
                   {'t', "0 for bytes, 1 for unsigned 16-bit voxels", &type, 0}});
  requirePositive('d', slices);
  // The choice below takes whatever is not 0 as 16-bit, so higher numbers are refused first.
  if (type > 1) fail("option -t: there is no voxel type %d", type);
  (type == 0 ? printSpan<unsigned char> : printSpan<unsigned short>)(argv[1], rows, columns,
                                                                     slices);
}
