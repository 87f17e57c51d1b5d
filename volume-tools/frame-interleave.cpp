// Reorders a file of volumes in time: each slice's frames come to lie together.
#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"

constexpr char usage[] =
    "USAGE: frame-interleave <input_file> <output_file>\n"
    "\t -d <int,int,int>             : input image's dimensions at X, Y, and Z  "
    "default:256,256,124\n";

int main(int argc, char **argv) {
  int rows = 256, columns = 256, slices = 124;
  readCommandLine(argc, argv, 2, usage, {{'d', &rows, &columns, &slices}});
  requirePositive('d', rows, columns, slices);
  const char *input = argv[1], *output = argv[2];
  printf("Stack on Z\nInput image size: (%d,%d,%d);    ", rows, columns, slices);

  const auto stack = ReadImg<unsigned char>(input, rows, columns);
  const int frames = stack.slices() / slices;
  if (frames == 0) fail("%s: the file does not hold a frame of %d slices", input, slices);

  puts("Write resulted file!");
  OutputFile file(output);
  for (int k = 0; k < slices; k++)
    for (int t = 0; t < frames; t++) file.write(stack[t * slices + k][0], size_t(rows) * columns);
}
