// Converts numbered 16-bit slices to byte volumes of 28 slices, with one intensity range for all.
// The volumes belong alternately to the left and the right side.
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/series.h"

constexpr int volumeSlices = 28;

int main(int argc, char **argv) {
  int side = 256, start = 0;
  readOptionLines(
      argc, argv, 2,
      "<front> <rear>\n\tReads slices of unsigned 16-bit voxels from the files <front>0<rear>, "
      "<front>1<rear> and so on. The first 28 slices belong to the left side, the next 28 to the "
      "right side, and so on. Writes byte volumes of 28 slices: Left.byte.1, Right.byte.1, "
      "Left.byte.2 and so on; Left.byte.all and Right.byte.all contain all volumes of a side, "
      "sorted by slice. 0 is the lowest intensity of all files, 255 the highest.",
      {{'v', "width and height of the slices, in voxels", &side, 1},
       {'s', "number of the first file", &start}});
  const std::string front = argv[1], rear = argv[2];
  printf("image_size=%d\nstartm=%d\nfront=%s\nrear=%s\n", side, start, argv[1], argv[2]);

  // Slices are counted from 0 within the program; the number of the first file is added only here.
  auto fileName = [&](int slice) { return front + std::to_string(start + slice) + rear; };
  int total = 0;
  // Counts the files up to the first one that cannot be opened. Afterwards fileName(total) is the
  // name of that file, which the messages below rely on.
  for (; canOpen(fileName(total)); total++) puts(fileName(total).c_str());
  printf("totalM=%d\n\n", total);
  if (total < volumeSlices)
    fail("%s cannot be opened, and the %d slices before it are too few for a volume of %d",
         fileName(total).c_str(), total, volumeSlices);

  // If the file after the missing one can be opened, the series has a gap and has not simply
  // ended.
  if (canOpen(fileName(total + 1)))
    warn("%s cannot be opened; all later files are ignored", fileName(total).c_str());

  // All slices are held in memory because the common intensity range must be known before any of
  // them is converted.
  Volume<unsigned short> stack(side, side, total);
  for (int k = 0; k < total; k++) {
    InputFile file(fileName(k));
    readVoxels(file, stack[k][0], size_t(side) * side * sizeof(unsigned short));
    warnIfLonger(file, 2LL * side * side);
  }
  ValueRange<unsigned short> range;
  range.include(stack);
  printf("min=%d, max=%d\n\n", range.min, range.max);
  const auto bytes = seriesToBytes(stack, range);

  const int volumes = volumeCount(argv[1], total, volumeSlices);
  printf("totalImgs=%d\n", volumes);
  // Writes consecutive slices with one call. A voxel is one byte here, so the number of voxels is
  // also the number of bytes.
  auto writeSlices = [&](OutputFile &file, int first, int count) {
    file.write(bytes[first][0], size_t(side) * side * count);
  };
  const std::string sides[] = {"Left.byte.", "Right.byte."};
  // Even volumes go to the left side and odd ones to the right, each side numbered from 1. Volume
  // 3 holds slices 84 to 111 and becomes Right.byte.2.
  for (int p = 0; p < volumes; p++) {
    const std::string name = sides[p % 2] + std::to_string(p / 2 + 1);
    puts(name.c_str());
    OutputFile file(name);
    writeSlices(file, p * volumeSlices, volumeSlices);
  }
  // Slice 0 of every volume of the side, then slice 1 of every volume, and so on.
  for (int first : {0, 1}) {
    const std::string name = sides[first] + "all";
    OutputFile file(name);
    puts(name.c_str());
    // With four volumes, Left.byte.all starts with slices 0, 56, 1 and 57 of the stack. With a
    // single volume, nothing is written to Right.byte.all.
    for (int k = 0; k < volumeSlices; k++)
      for (int p = first; p < volumes; p += 2) writeSlices(file, p * volumeSlices + k, 1);
  }
}
