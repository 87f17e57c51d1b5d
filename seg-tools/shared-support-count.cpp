// Tests whether any voxel is non-zero in both of two volumes.
#include "lib/program/option_lines.h"
#include "lib/program/result_log.h"
#include "lib/volume/volume_files.h"

// The slice count of the first volume is passed on when the second is read, because the loop goes
// through both with a single linear index.
long long CompareTwoImgs(const char *name1, const char *name2, int side) {
  const auto first = ReadImg<unsigned char>(name1, side, side);
  printf("z_size=%d\n", first.slices());
  const auto second = ReadImg<unsigned char>(name2, side, side, first.slices());
  long long shared = 0;
  // Each voxel adds 0 or 1 whatever its intensities are: 1 and 2 count as shared, although they
  // have no bit in common.
  for (size_t i = 0; i < first.size(); i++) shared += first.data()[i] && second.data()[i];
  return shared;
}

int main(int argc, char **argv) {
  int image_size = 256;
  readOptionLines(
      argc, argv, 3,
      "<image1> <image2> <result.txt>\n\tPrints the count, and appends a line to the text file: "
      "the name of the first image, then 1 if the count is above 0, otherwise 0.",
      {{'s', "width and height of the slices, in voxels", &image_size}});
  printf(" image_size=%d\n", image_size);
  const long long shared = CompareTwoImgs(argv[1], argv[2], image_size);
  // The second number is the same 1 or 0 that is appended to the text file.
  printf("NumOfNonzeroVoxels=%lld    %d\n", shared, shared > 0);
  appendResult(argv[3], SetOff::never,
               argv[1] + std::string("     ") + (shared > 0 ? "1\n" : "0\n"));
}
