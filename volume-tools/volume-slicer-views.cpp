// Writes the planes of a volume along one axis as separate images.
#include <cctype>
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/plane.h"

// Reads a byte volume and writes its planes along the axis of -v to numbered files in the current
// folder, or just the one chosen with -C. The axis decides how many planes there are, so both
// options are checked after reading and before the first file is written.
int main(int argc, char **argv) {
  int rows = 256, columns = 256, only = -1000;
  char view = ' ';
  readOptionLines(
      argc, argv, 1,
      "<input>\n\tWrites Xslice000.raw, Xslice001.raw and so on, or the same with Y or Z.",
      {{'s', "number of rows and columns in each slice", &rows, &columns},
       {Option('v', &view),
        "required: x writes one plane per row, y one per column, z one per slice; with x and y, "
        "each image line comes from one slice",
        {"<char>", ""}},
       {Option('C', &only), "write only this plane, counted from 0", {"<int>", ""}}});
  const char *input = argv[1];

  const auto volume = ReadImg<unsigned char>(input, rows, columns);
  auto printSizes = [&] {
    printf("x_size=%d y_size=%d z_size=%d\n\n\n", rows, columns, volume.slices());
  };
  printSizes();
  printf("WhichDimension=%c\n\n%s\n", view, input);
  printSizes();

  const char axis = tolower(view);
  // An unknown axis gives 0 planes, which the checks below rely on.
  const int planes = axis == 'x' ? rows : axis == 'y' ? columns : axis == 'z' ? volume.slices() : 0;
  if (planes > 0 && only >= planes)
    fail("option -C: there are only %d planes along %c", planes, axis);
  if (planes == 0) fail("option -v: must be x, y or z; no plane was written");
  for (int k = 0; k < planes; k++) {
    // A negative number, such as the default, selects every plane.
    if (only >= 0 && only != k) continue;
    char name[32];
    // Three digits are a minimum: plane 7 gives 007, plane 1000 keeps all four.
    snprintf(name, sizeof name, "%cslice%03d.raw", toupper(view), k);
    WriteImg(name, planeOf(volume, axis, k));
  }
}
