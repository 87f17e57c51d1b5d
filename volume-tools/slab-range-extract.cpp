// Keeps a range of slices; where it leaves the volume, empty slices take their place.
#include <climits>

#include "lib/program/command_line.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

constexpr char usage[] =
    "USAGE: slab-range-extract <input_file> <output_file>\n"
    "\t -v <int>            : image size for x and y dimenions (default: 256)\n"
    "\t -c <int>,<int>      : starting slice (can be negative), ending slice (can be bigger than "
    "total slice number in the input image)\n";

int main(int argc, char **argv) {
  int start = 0, end = 0, image_size = 256;
  readCommandLine(argc, argv, 2, usage, {{'c', &start, &end}, {'v', &image_size}});
  if (end < start) fail("option -c: the range ends at slice %d, before its start %d", end, start);
  const char *input = argv[1], *output = argv[2];
  printf(" start=%d\n end=%d\n image_size=%d\n", start, end, image_size);

  const auto volume = ReadImg<unsigned char>(input, image_size, image_size);
  const long long slices = (long long)end - start + 1;
  if (slices > INT_MAX) fail("option -c: %lld slices are too many", slices);
  printf("z_size_Output=%lld\n", slices);
  // An end of 0 keeps nothing, not even slice 0.
  if (end <= 0) puts("Notice: end slice is 0!");
  const int first = end <= 0 ? volume.slices() : start;

  puts("Write file!");
  WriteImg(output, cutBox(volume, {0, 0, first}, image_size, image_size, int(slices)));
}
