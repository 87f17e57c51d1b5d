// Writes synthetic scans of one brain over time, with their segmentations. The ventricle grows, and
// a dark lesion appears in the second half of the series. The lesion is not in the segmentations.
#include <cmath>
#include <random>
#include <string>

#include "guide/data/phantom.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace {

constexpr double folding = 0.7;

int greyLevel(unsigned char label) {
  return label == 250 ? 110 : label == 150 ? 90 : label == 50 ? 35 : label;
}

}  // namespace

int main(int argc, char **argv) {
  int number = 4, side = 64;
  readOptionLines(
      argc, argv, 2,
      "<scan> <segmentation>\n\tThese are prefixes: the files are named <scan>1, <scan>2 and so "
      "on.",
      {{'n', "number of scans", &number, 1}, {'s', "number of voxels along each axis", &side, 1}});
  const auto position = [&](double at) { return (2 * at + 1) / side - 1; };
  std::mt19937 random;
  std::normal_distribution<double> noise(0, 4);
  for (int t = 0; t < number; t++) {
    const double ventricle = 1 + 0.1 * t;
    const bool hasLesion = 2 * t >= number;
    // The intensity of a voxel is the mean of eight points in it, plus noise.
    const auto scanned = [&](double k, double i, double j) {
      double sum = 0;
      for (double dk : {-0.25, 0.25})
        for (double di : {-0.25, 0.25})
          for (double dj : {-0.25, 0.25}) {
            const double x = position(i + di), y = position(j + dj), z = position(k + dk);
            const bool inLesion = hasLesion && std::hypot(1.5 * (x - 0.45), y, z) < 0.12;
            sum += inLesion ? 70 : greyLevel(phantomLabel(x, y, z, folding, ventricle));
          }
      return limitToVoxel<unsigned char>(sum / 8 + noise(random));
    };
    const std::string end = std::to_string(t + 1);
    Volume<unsigned char> scan(side, side, side), labels(side, side, side);
    for (int k = 0; k < side; k++)
      for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
          labels[k][i][j] = phantomLabel(position(i), position(j), position(k), folding, ventricle);
          scan[k][i][j] = scanned(k, i, j);
        }
    WriteImg(argv[1] + end, scan);
    WriteImg(argv[2] + end, labels);
  }
}
