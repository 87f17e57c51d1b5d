// Computes a feature for each voxel: the standard deviation of the intensities around it, times the
// fraction of them that is above the mean.
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/ball.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace {

// Computes the feature one row of voxels at a time, going through the ball twice: first to sum the
// intensities for the mean, then to gather squared differences and count the voxels above that
// mean. The second pass cannot be merged into the first, as it needs the finished means. The row
// buffers belong to one iteration of the row loop, so threads working on different slices share
// nothing they write.
constexpr int side = 256;

Volume<unsigned char> MeanVarianceCurvatureCalculation(const Volume<unsigned char> &volume,
                                                       int radius) {
  const std::vector<Ivector3d> ball = ballOffsets(radius, side);
  const int n = int(ball.size());
  puts("mean\nvariance\ncurvature");

  auto features = Volume<unsigned char>::like(volume);
#pragma omp parallel for schedule(dynamic)
  // Voxels closer than `radius` to the border are skipped, because their ball would leave the
  // volume; they keep the 0 of a new volume.
  for (int k = radius; k < volume.slices() - radius; k++)
    for (int i = radius; i < side - radius; i++) {
      // Processes a whole row at once: for a given offset, the neighbours of its voxels are
      // contiguous.
      auto forEachValue = [&](auto use) {
        for (const Ivector3d &o : ball) {
          // Shifted by o.y, so that values[j] is the neighbour of voxel j. The shifted pointer may
          // start before the row, but the limits of j keep the reads inside it.
          const unsigned char *const values = volume[k + o.z][i + o.x] + o.y;
          for (int j = radius; j < side - radius; j++) use(j, values[j]);
        }
      };
      int sums[side] = {}, means[side], brighter[side] = {};
      // 64 bits, because differences near 127 square to about 16,000, and some 133,000 of them
      // would overflow an int in a large ball.
      long long squares[side] = {};
      forEachValue([&](int j, int value) { sums[j] += value; });
      // The mean is cut to a whole number, so for 10, 11 and 11 it is 10 and both 11s count as
      // brighter. In a uniform ball no voxel does, and the feature is 0.
      for (int j = radius; j < side - radius; j++) means[j] = int(float(sums[j]) / n);
      forEachValue([&](int j, int value) {
        squares[j] += (value - means[j]) * (value - means[j]);
        brighter[j] += value > means[j];
      });
      for (int j = radius; j < side - radius; j++) {
        const int deviation = int(std::sqrt(float(squares[j]) / n));
        // Starting with the float division keeps the whole product in floating point; brighter / n
        // alone would be 0 in integers. A deviation of 40 with half the ball brighter gives 0.4 *
        // 0.5 * 255 = 51.
        features[k][i][j] = limitToVoxel<unsigned char>(deviation / 100.0f * brighter[j] / n * 255);
      }
    }
  return features;
}

}  // namespace

int main(int argc, char **argv) {
  int scale = 7;
  readOptionLines(argc, argv, 2,
                  "<input_file> <output_file>" + slicesOf256 +
                      " Each voxel becomes 2.55 times the standard deviation of the intensities in "
                      "the ball around it, times the fraction of them above their mean, or 0 if "
                      "the ball extends beyond the volume.",
                  {{'s',
                    "diameter of the ball around each voxel, in voxels; even numbers are rounded "
                    "down to odd ones",
                    &scale, 1}});
  printf("scale=%d\n", scale);
  const auto volume = ReadImg<unsigned char>(argv[1], side, side);
  // Both 7 and 8 give radius 3, a ball 7 voxels across. At least 7 slices are then needed for one
  // slice of results.
  const int radius = (scale - 1) / 2;
  if (volume.slices() <= 2 * radius)
    warn("%s: has fewer slices than the ball, so the output contains only zeros", argv[1]);
  WriteImg(argv[2], MeanVarianceCurvatureCalculation(volume, radius));
  return 0;
}
