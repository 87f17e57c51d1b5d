// Writes a field with known displacements, for trying out the field tools.
#include <algorithm>
#include <cmath>

#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"

namespace {

constexpr int side = 256, slices = 124;

// Returns the strength of the push at a voxel, from 1 at the centre of the push to 0 far away.
float weight(int slice, int row, int column, double size) {
  // Between slices 64 and 128, the first product is negative. If the sum is negative as well, the
  // strength is 1.
  const int squared =
      (slice - 128) * (slice - 64) + (row - 40) * (row - 40) + (column - 69) * (column - 69);
  const float distance = float(std::sqrt(double(std::max(squared, 0))) / 3);
  return float(std::exp(-distance * distance / (2 * size * size * 0.25)));
}

}  // namespace

int main(int argc, char **argv) {
  int size = 17;
  readOptionLines(
      argc, argv, 0,
      "\n\tWrites DeformationStrategy.float.256x256x124.img (97 MB), which starts with the "
      "field's size. The strongest displacement is -21.3 rows and 21.3 columns.",
      {{'s',
        "width of the push, in voxels. In slice 64, displacements fall to half their maximum at "
        "1.8 times this distance from the centre (row 40, column 69)",
        &size}});
  if (size == 0) failForOption('s', "0");
  Volume<Fvector3d> field(side, side, slices);
#pragma omp parallel for
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        const float w = weight(k, i, j, size);
        field[k][i][j] = {-128 * w / 6, 128 * w / 6, 0};
      }
  WriteDeformationField("DeformationStrategy.float.256x256x124.img", field);
  return 0;
}
