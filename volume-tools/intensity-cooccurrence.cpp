// Computes the joint histogram of two volumes, as an image.
#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

// Both volumes are read with the same slice size, so one running index addresses the same position
// in each.
int main(int argc, char **argv) {
  int imageSz = 256;
  readOptionLines(
      argc, argv, 3,
      "<input1> <input2> <histogram image>\n\tThe histogram has 256 x 256 bytes: a row for each "
      "intensity in the first volume, a column for each in the second. 255 is the most frequent "
      "pair, and rare ones are at least 1. Voxels that are 0 in either volume are "
      "ignored.\n\tMajorPoints.img keeps the voxels of the first volume whose pair of intensities "
      "is at least 40% as frequent as the most frequent pair.",
      {{'x', "width and height of the slices, in voxels", &imageSz}});

  puts(argv[1]);
  const auto A = ReadImg<unsigned char>(argv[1], imageSz, imageSz);
  printf("z_sizeA=%d\n", A.slices());
  puts(argv[2]);
  const auto B = ReadImg<unsigned char>(argv[2], imageSz, imageSz);
  printf("z_sizeB=%d\n", B.slices());
  warnIfSlicesDiffer(argv[2], B.slices(), A.slices());

  // Taking the smaller slice count keeps the index inside both volumes when their lengths differ.
  Volume<unsigned char> major(imageSz, imageSz, std::min(A.slices(), B.slices()));
  // The increments below rely on a new volume starting out at zero.
  Volume<long long> counts(256, 256, 1);
  for (size_t i = 0; i < major.size(); i++)
    if (A.data()[i] && B.data()[i]) counts[0][A.data()[i]][B.data()[i]]++;
  const long long max = *std::max_element(counts.begin(), counts.end());
  printf("max=%lld\n", max);

  // Every pair that occurs gets at least 1, so that it is visible.
  Volume<unsigned char> joint(256, 256, 1);
  // With max=1000, a count of 3 gives 3 * 255 / 1000 = 0 and is raised to 1, while 1000 gives 255.
  // If no pair was counted, max is 0, but then each count is 0 too and the division is not
  // reached.
  std::transform(counts.begin(), counts.end(), joint.begin(),
                 [=](long long count) { return count ? std::max(1LL, count * 255 / max) : 0; });
  // Above 100 of 255 is the 40% limit: with max=1000, a count of 397 scales to 101 and is kept,
  // 396 scales to 100 and is not. Pairs with a 0 were not counted, so their entry is 0 and they
  // fail the test.
  for (size_t i = 0; i < major.size(); i++)
    if (joint[0][A.data()[i]][B.data()[i]] > 100) major.data()[i] = A.data()[i];

  puts(argv[3]);
  WriteImg(argv[3], joint);
  WriteImg("MajorPoints.img", major);
}
