// Collects one slice of numbered volumes in time.
#include <string>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"

constexpr char usage[] =
    "USAGE: frame-stack-builder <Imgs> <output 3D image>\n"
    "\t -s <int>,<int>       : xy_size,z_size for input image image; default: 256,124 \n"
    "\t -t <int>             : number of frames; default: 12\n";

constexpr int collectedSlice = 40;

int main(int argc, char **argv) {
  int side = 256, slices = 124, frames = 12;
  readCommandLine(argc, argv, 2, usage, {{'s', &side, &slices}, {'t', &frames, 1}});
  requirePositive('s', side, slices);
  const std::string prefix = argv[1];
  printf("image_size=%d  z_size=%d  t_size=%d\n", side, slices, frames);
  if (slices <= collectedSlice)
    fail("option -s: slice %d is collected, frames of %d slices lack it", collectedSlice, slices);

  Volume<unsigned char> result(side, side, frames);
  const size_t sliceSize = size_t(side) * side;
  for (int t = 0; t < frames; t++) {
    const std::string name = prefix + std::to_string(t + 1);
    printf("\n\nimage: %s\n", name.c_str());
    InputFile frame(name);
    frame.seek(collectedSlice * sliceSize);
    readVoxels(frame, result[t][0], sliceSize);
  }
  WriteImg(argv[2], result);
}
