// Replaces one grey value, such as that of a drawn line, by another.
#include <algorithm>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"

constexpr char usage[] =
    "USAGE: stroke-value-swap <src_file> <out_file>\n"
    "\t -x <int>               : x dimension size (256)\n"
    "\t -y <int>               : y dimension size (256)\n"
    "\t -o <int>               : current line value\n"
    "\t -c <int>               : required line value\n";

int main(int argc, char **argv) {
  float zoom = 1;
  int x_size = 256, y_size = 256, oldValue = -1, newValue = 0;
  readCommandLine(
      argc, argv, 2, usage,
      {{'s', &zoom}, {'x', &x_size}, {'y', &y_size}, {'o', &oldValue}, {'c', &newValue}});
  const char *input = argv[1], *output = argv[2];
  printf(" zoom=%f\n x-size=%d\n y-size=%d\n ValueOrig=%d\n ValueCurrent=%d\n\n", zoom, x_size,
         y_size, oldValue, newValue);

  puts(input);
  auto volume = ReadImg<unsigned char>(input, x_size, y_size);
  printf("z_size=%d\n", volume.slices());
  if (!std::count(volume.begin(), volume.end(), oldValue)) {
    puts("No operation on file!");
    return 0;
  }
  std::replace(volume.begin(), volume.end(), (unsigned char)oldValue, (unsigned char)newValue);
  puts("Write file!");
  WriteImg(output, volume);
}
