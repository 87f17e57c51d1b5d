// Reorders a file of several volumes so that all frames of a slice follow one another.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  int rows = 256, columns = 256, slices = 124;
  readOptionLines(
      argc, argv, 2, "<input> <output>",
      {{'d',
        "number of rows, columns and slices in each frame; for 16-bit voxels, double the columns",
        &rows, &columns, &slices}});
  requirePositive('d', slices);
  const char *input = argv[1], *output = argv[2];
  printf("Stack on Z\nInput image size: (%d,%d,%d);    ", rows, columns, slices);

  // Not `unsigned char`, for which ReadImg warns about 16-bit voxels: here, they are allowed.
  const auto stack = ReadImg<char>(input, rows, columns);
  const int frames = volumeCount(input, stack.slices(), slices);

  puts("Write resulted file!");
  OutputFile file(output);
  for (int k = 0; k < slices; k++)
    for (int t = 0; t < frames; t++) file.write(stack[t * slices + k][0], size_t(rows) * columns);
}
