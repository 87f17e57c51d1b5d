// Writes a synthetic MR image of a pelvis and a mask of the prostate. Every patient number gives a
// different shape.
#include <cmath>
#include <random>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

constexpr int prostate = 110;

// Returns the intensity at the position (row, column, slice). Each coordinate runs from about -1 to
// 1 across the volume.
static int tissue(double x, double y, double z) {
  if (std::hypot(1.2 * x, y) > 0.9) return 0;
  if (std::hypot(x, std::abs(y) - 0.6, 0.7 * z) < 0.2) return 40;  // thigh bones
  if (std::hypot(x - 0.42, 0.8 * y) < 0.13) return 20;             // rectum
  if (std::hypot(x, 0.8 * y, 0.8 * (z + 0.2)) < 0.28) return prostate;
  if (std::hypot(x + 0.1, 0.8 * y, z - 0.75) < 0.4) return 220;  // bladder
  return std::hypot(1.2 * x, y) > 0.75 ? 180 : 70;               // fat, muscle
}

int main(int argc, char **argv) {
  int side = 64, slices = 20, patient = 0;
  readOptionLines(
      argc, argv, 2, "<image> <labels>",
      {{'s', "width and height of the slices, in voxels, and number of slices", &side, &slices},
       {'p', "patient number; each one gives a different shape", &patient}});
  requirePositive('s', side, slices);
  std::seed_seq seed{patient};
  std::mt19937 random(seed);
  const auto between = [&](double low, double high) {
    return low + (high - low) * random() / random.max();
  };
  const double shiftX = between(-0.08, 0.08), shiftY = between(-0.08, 0.08),
               size = between(0.85, 1), bend = between(-0.1, 0.1);
  Volume<unsigned char> image(side, side, slices), labels(side, side, slices);
  const auto position = [](double at, int n) { return (2 * at + 1) / n - 1; };
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        const double x = position(i, side) / size + shiftX, y = position(j, side) / size + shiftY,
                     z = position(k, slices);
        const int value = tissue(x + bend * std::sin(3 * y + 2 * z), y + bend * std::sin(4 * x), z);
        labels[k][i][j] = value == prostate ? 255 : 0;
        image[k][i][j] = value == 0 ? 0 : value + int(between(-10, 10));
      }
  WriteImg(argv[1], image);
  WriteImg(argv[2], labels);
}
