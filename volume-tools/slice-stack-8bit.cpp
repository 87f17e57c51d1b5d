// Turns numbered 16-bit slices into bytes with one range for all, and sorts them into volumes of
// 28 slices that belong to the left and the right side in turn.
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/series.h"

constexpr int volumeSlices = 28;

int main(int argc, char **argv) {
  int side = 256, start = 0;
  readOptionLines(
      argc, argv, 2,
      "<front> <rear>, for files <front>0<rear>, <front>1<rear> and so on\n\tResults: Left.byte.1, "
      "Right.byte.1 and so on, and all of a side in Left.byte.all, Right.byte.all.",
      {{'v', "side of the slices", &side, 1}, {'s', "number of the first file", &start}});
  const std::string front = argv[1], rear = argv[2];
  printf("image_size=%d\nstartm=%d\nfront=%s\nrear=%s\n", side, start, argv[1], argv[2]);

  auto fileName = [&](int slice) { return front + std::to_string(start + slice) + rear; };
  int total = 0;
  for (; canOpen(fileName(total)); total++) puts(fileName(total).c_str());
  printf("totalM=%d\n\n", total);
  if (total < volumeSlices)
    fail("%s cannot be opened, and %d slices do not fill a volume of %d", fileName(total).c_str(),
         total, volumeSlices);

  Volume<unsigned short> stack(side, side, total);
  for (int k = 0; k < total; k++) {
    InputFile file(fileName(k));
    readVoxels(file, stack[k][0], size_t(side) * side * sizeof(unsigned short));
  }
  ValueRange<unsigned short> voxels;
  voxels.include(stack);
  const ValueRange<int> range = wholeNumbers(voxels);
  printf("min=%d, max=%d\n\n", range.min, range.max);
  const auto bytes = seriesToBytes(stack, range);

  const int volumes = total / volumeSlices;
  printf("totalImgs=%d\n", volumes);
  auto writeSlices = [&](OutputFile &file, int first, int count) {
    file.write(bytes[first][0], size_t(side) * side * count);
  };
  const std::string sides[] = {"Left.byte.", "Right.byte."};
  for (int p = 0; p < volumes; p++) {
    const std::string name = sides[p % 2] + std::to_string(p / 2 + 1);
    puts(name.c_str());
    OutputFile file(name);
    writeSlices(file, p * volumeSlices, volumeSlices);
  }
  // Slice position after slice position, that slice of every volume of the side.
  for (int first : {0, 1}) {
    const std::string name = sides[first] + "all";
    OutputFile file(name);
    puts(name.c_str());
    for (int k = 0; k < volumeSlices; k++)
      for (int p = first; p < volumes; p += 2) writeSlices(file, p * volumeSlices + k, 1);
  }
}
