// Draws a test volume: three tubes that meet in the centre of the middle slice.
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

constexpr int side = 256, slices = 128, branchLength = 60;
constexpr double almostPi = 3.14157;  // not M_PI, which would change the phantom

void paintBall(Volume<unsigned char> &volume, int slice, int row, int column, int radius) {
  for (int l = -radius; l <= radius; l++)
    for (int m = -radius; m <= radius; m++)
      for (int e = -radius; e <= radius; e++)
        if (l * l + m * m + e * e <= radius * radius) volume[slice + l][row + m][column + e] = 255;
}

int main(int argc, char **argv) {
  double thickness = 40, degrees = 30;
  readOptionLines(
      argc, argv, 1, "<output, 256 x 256 x 128>",
      {{'t', "thickness of the tubes, in voxels, up to 127; thin ones can have gaps", &thickness,
        [&] {
          if (thickness < 0) fail("option -t: %g is below 0", thickness);
        }},
       {'a',
        "angle between the two upper tubes and the horizontal, in degrees; fractions of both "
        "numbers are cut off",
        &degrees}});
  const int thick = limitToVoxel<int>(thickness), angle = limitToVoxel<int>(degrees);
  printf("thick=%d\nangle=%d\n", thick, angle);

  const double directions[] = {-double(angle) * almostPi / 180, (angle - 180.0) * almostPi / 180,
                               almostPi / 2};
  const int radius = thick / 2, middle = slices / 2;
  Volume<unsigned char> volume(side, side, slices);
  // Balls that do not fit into the volume are not drawn. With a radius of 64 or more, none fits.
  if (radius >= slices - middle)
    warn("option -t: must be below 128, not %g; the volume is empty", thickness);
  else
    for (int i = radius; i < side - radius; i++)
      for (int j = radius; j < side - radius; j++) {
        const int dr = i - side / 2, dc = j - side / 2;
        const float theta = std::atan2(double(dr), double(dc));
        if (std::sqrt(double(dc * dc + dr * dr)) >= branchLength) continue;
        for (double direction : directions)
          if (std::fabs(std::remainder(theta - direction, 2 * M_PI)) < 0.01)
            paintBall(volume, middle, i, j, radius);
      }
  WriteImg(argv[1], volume);
}
