// Converts a numbered series of volumes to bytes, with one intensity range for all. Compiled for
// float and for unsigned 16-bit voxels.
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/series.h"

// VOXEL is set when the program is compiled. This flag selects the help text, the form of -v and
// the rule for file names.
constexpr bool real = std::is_floating_point_v<VOXEL>;

const std::string names =
    std::string("<front> <rear>\n\tReads the files <front>00<rear>, <front>01<rear> and so on") +
    (real ? ", or <front>0<rear>, <front>1<rear>, which must contain 32-bit floats"
          : ", which must contain unsigned 16-bit voxels") +
    ". Writes each to NAME.byte, where 0 is the lowest intensity of all files and 255 the highest.";

// In 16-bit series, all numbers below 10 have a leading zero, and no others. In float series, it is
// optional for every number.
std::string fileName(const std::string &front, long long number, const std::string &rear) {
  // For the front part "scan" and number 7, the two candidates begin with scan7 and scan07.
  const std::string plain = front + std::to_string(number) + rear;
  const std::string padded = front + "0" + std::to_string(number) + rear;
  // If both forms of a float file exist, the one without the zero is used.
  if (real && canOpen(plain)) return plain;
  // Number 7 always gets its zero here, even if no such file exists. Number 12 gets one only in a
  // float series where the padded file can be opened.
  return number <= 9 || (real && canOpen(padded)) ? padded : plain;
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256, multiple = 1, start = 0;
  readOptionLines(
      argc, argv, 2, names,
      {real ? OptionLine('v', "number of rows and columns in each slice", &rows, &columns)
            : OptionLine('v', "width and height of the slices, in voxels", &rows),
       {'m', "number of files", &multiple, 1},
       {'s', "number of the first file", &start}});
  // For 16-bit voxels, -v sets only the rows, so the square slice can be completed only after the
  // options are read.
  if (!real) columns = rows;
  const char *front = argv[1], *rear = argv[2];
  if (real)
    printf("x_size=%d  y_size=%d\n", rows, columns);
  else
    printf("image_size=%d\n", rows);
  printf("multiple=%d\nStartm=%d\nfront=%s\nrear=%s\n", multiple, start, front, rear);

  // Serves both passes, which differ only in the indentation of the messages.
  auto read = [&](long long number, const char *indent) {
    const std::string name = fileName(front, number, rear);
    printf("%s:\n", name.c_str());
    auto volume = ReadImg<VOXEL>(name, rows, columns);
    if (real)
      printf("%simage size: x_size=%d  y_size=%d  z_size=%d\n", indent, rows, columns,
             volume.slices());
    else
      printf("%simage size: image_size=%d  z_size=%d\n", indent, rows, volume.slices());
    printf("%s%lldth image reading finished!\n", indent, number);
    return volume;
  };

  // Computed in 64 bits, because the sum of two large ints could overflow.
  const long long end = (long long)start + multiple;
  ValueRange<VOXEL> range;
  // The first pass only gathers the range, which must cover every file before the first one is
  // converted. Each volume is released before the next is read, so the series need not fit into
  // memory.
  for (long long i = start; i < end; i++) range.include(read(i, "   "));
  // Nine significant digits are enough to identify any 32-bit float.
  printf("min=%.9g, max=%.9g\n\n\n\n****************\n", double(range.min), double(range.max));

  for (long long i = start; i < end; i++) {
    const auto bytes = seriesToBytes(read(i, "  "), range);
    // The name is that of the input plus a suffix, so a leading zero chosen for the input also
    // appears in the output.
    const std::string output = fileName(front, i, rear) + ".byte";
    printf("  Output image: %s\n", output.c_str());
    WriteImg(output, bytes);
  }
}
