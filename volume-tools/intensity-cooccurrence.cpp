// Counts which grey values two volumes have at the same voxel, as an image of the counts.
#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  int imageSz = 256;
  readOptionLines(
      argc, argv, 3,
      "<input1> <input2> <histogram image>\n\tVoxels that are 0 in either volume do not "
      "count.\n\tMajorPoints.img shows the first volume where the pair is frequent.",
      {{'x', "side of the slices", &imageSz}});

  puts(argv[1]);
  const auto A = ReadImg<unsigned char>(argv[1], imageSz, imageSz);
  printf("z_sizeA=%d\n", A.slices());
  puts(argv[2]);
  const auto B = ReadImg<unsigned char>(argv[2], imageSz, imageSz);
  printf("z_sizeB=%d\n", B.slices());

  Volume<unsigned char> major(imageSz, imageSz, std::min(A.slices(), B.slices()));
  Volume<long long> counts(256, 256, 1);
  for (size_t i = 0; i < major.size(); i++)
    if (A.data()[i] && B.data()[i]) counts[0][A.data()[i]][B.data()[i]]++;
  const long long max = *std::max_element(counts.begin(), counts.end());
  printf("max=%lld\n", max);

  // Every pair that occurs is seen in the image.
  Volume<unsigned char> joint(256, 256, 1);
  std::transform(counts.begin(), counts.end(), joint.begin(),
                 [=](long long count) { return count ? std::max(1LL, count * 255 / max) : 0; });
  for (size_t i = 0; i < major.size(); i++)
    if (joint[0][A.data()[i]][B.data()[i]] > 100) major.data()[i] = A.data()[i];

  puts(argv[3]);
  WriteImg(argv[3], joint);
  WriteImg("MajorPoints.img", major);
}
