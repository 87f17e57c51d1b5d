// Turns numbered volumes into bytes with one range for all of them. One source for the series of
// float volumes and that of unsigned 16-bit volumes.
#include <string>
#include <vector>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/series.h"

constexpr bool real = std::is_floating_point_v<VOXEL>;

constexpr const char *usage =
    real ? "USAGE: batch-real-8bit <front part of image file name> <rear part of image file "
           "name>\n"
           "\t \n"
           "\t -v <int>,<int>       : x_size,y_size (i.e. 256,256 ) in XY plane \n"
           "\t -m <int>             : number of images to be transformed together, defalut:1 \n"
           "\t -s <int>             : starting number of image file, defalut:0 \n"
           "\t \n"
           "\t file names of multiple images are se1_*.raw.unix, such as se1_1.raw.unix. Here "
           "'se1_' is 'front part of image file name', '*' means a number such as 1 here, and "
           "'.raw.unix' is 'rear part of image file name' \n"
         : "USAGE: batch-16to8 <front part of image file name> <rear part of image file name>\n"
           "\t \n"
           "\t -v <int>             : xy_size (i.e. 256 ) in XY plane \n"
           "\t -m <int>             : number of images to be transformed together, defalut:1 \n"
           "\t -s <int>             : starting number of image file, defalut:0 \n"
           "\t \n"
           "\t file names of multiple images are se1_??.raw.unix, such as se1_01.raw.unix. Here "
           "'se1_' is 'front part of image file name', while '.raw.unix' is 'rear part of image "
           "file name' \n";

// Float series may write their numbers with a leading zero; 16-bit series do below 10.
std::string fileName(const std::string &front, long long number, const std::string &rear) {
  const std::string plain = front + std::to_string(number) + rear;
  const bool leadingZero = real ? !canOpen(plain) : number <= 9;
  return leadingZero ? front + "0" + std::to_string(number) + rear : plain;
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256, multiple = 1, start = 0;
  readCommandLine(argc, argv, 2, usage,
                  {real ? Option('v', &rows, &columns) : Option('v', &rows),
                   {'m', &multiple, 1},
                   {'s', &start}});
  if (!real) columns = rows;
  const char *front = argv[1], *rear = argv[2];
  if (real)
    printf("x_size=%d  y_size=%d\n", rows, columns);
  else
    printf("image_size=%d\n", rows);
  printf("multiple=%d\nStartm=%d\nfront=%s\nrear=%s\n", multiple, start, front, rear);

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

  const long long end = (long long)start + multiple;
  ValueRange<VOXEL> voxels;
  for (long long i = start; i < end; i++) voxels.include(read(i, "   "));
  const ValueRange<int> range = wholeNumbers(voxels);
  printf("min=%d, max=%d\n\n\n\n****************\n", range.min, range.max);

  for (long long i = start; i < end; i++) {
    const auto bytes = seriesToBytes(read(i, "  "), range);
    const std::string output = fileName(front, i, rear) + ".byte";
    printf("  Output image: %s\n", output.c_str());
    WriteImg(output, bytes);
  }
}
