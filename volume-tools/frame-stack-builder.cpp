// Collects the same slice from each of several numbered volumes.
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

// Builds a volume with one slice per frame: output slice t comes from the file whose name ends in
// t + 1. Each pass seeks straight to the wanted slice and reads only that one into the result, so
// the frames are never held in memory as a whole.
constexpr int collectedSlice = 40;

int main(int argc, char **argv) {
  int side = 256, slices = 124, frames = 12;
  readOptionLines(
      argc, argv, 2,
      "<frame> <output>\n\tCollects slice 40, counted from 0, of the files <frame>1, <frame>2 and "
      "so on.",
      {{'s', "width (= height) of the slices, in voxels, and number of slices in each frame", &side,
        &slices},
       {'t', "number of frames", &frames, 1}});
  requirePositive('s', side);
  const std::string prefix = argv[1];
  printf("image_size=%d  z_size=%d  t_size=%d\n", side, slices, frames);
  // The slice index counts from 0, so a frame needs at least 41 slices.
  if (slices <= collectedSlice)
    fail("option -s: slice %d is needed, but the frames have only %d slices", collectedSlice,
         slices);

  Volume<unsigned char> result(side, side, frames);
  const size_t sliceSize = size_t(side) * side;
  for (int t = 0; t < frames; t++) {
    const std::string name = prefix + std::to_string(t + 1);
    printf("\n\nimage: %s\n", name.c_str());
    InputFile frame(name);
    // With the defaults, 124 * 65536 = 8126464 bytes are expected. Another length only causes a
    // warning, and the offset below stays the same.
    if (frame.length() != (long long)(slices * sliceSize))
      warn("%s: has %lld bytes instead of %zu; check -s", name.c_str(), frame.length(),
           slices * sliceSize);
    frame.seek(collectedSlice * sliceSize);
    readVoxels(frame, result[t][0], sliceSize);
  }
  WriteImg(argv[2], result);
}
