/*
 * Averages two float images voxel by voxel and writes the result to a third file.
 */
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "The mean is taken voxel by voxel: both images must have the same size and orientation. The "
      "result has float voxels");
  requireArguments(argc, argv, 3, "Usage: \n%s FirstImageName  SecondImageName OutputImageName \n");
  guarded({}, [&] {
    // The second image is read into the buffer that later receives the mean, so the loop needs no
    // third image.
    FloatImage<3> mean = readFloatImage<3>(argv[2]);
    const FloatImage<3> first = readFloatImageLike<3>(argv[1], argv[2], mean);
    for (size_t i = 0; i < mean.voxels.size(); i++)
      mean.voxels[i] = (first.voxels[i] + mean.voxels[i]) / 2;
    writeFloatImage(argv[3], mean);
  });
  return 0;
}
