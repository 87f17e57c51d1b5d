// Maps how much the eigenvalues of each tensor differ.
#include <algorithm>
#include <cmath>

#include "libvolume/command_line.h"
#include "libvolume/files.h"
#include "libvolume/matrix_numeric.h"

constexpr char usage[] =
    "USAGE: tensor-anisotropy-image <Input DTI> <Output FAmap>\n"
    "\t -s <int>             : xy_size for input DTI \n";

// From 0 to 208 for a tensor of one direction; the eigenvalues count without their signs. `matrix`
// and `vectors` are working space.
unsigned char anisotropy(const DTItensor &t, DenseMatrix &matrix, DenseMatrix &vectors) {
  const double elements[3][3] = {
      {t.Dxx, t.Dxy, t.Dxz}, {t.Dxy, t.Dyy, t.Dyz}, {t.Dxz, t.Dyz, t.Dzz}};
  std::copy(elements[0], elements[0] + 9, matrix[0]);
  float l[3];
  Mat_Calculate_EigenVectors_EigenValues(matrix, l, vectors, 0);
  const float mean = (l[0] + l[1] + l[2]) / 3;
  const float spread =
      (l[0] - mean) * (l[0] - mean) + (l[1] - mean) * (l[1] - mean) + (l[2] - mean) * (l[2] - mean);
  const float size = l[0] * l[0] + l[1] * l[1] + l[2] * l[2];
  return std::min(255.0, 255 * std::sqrt(spread / (size + 1e-6)));
}

Volume<unsigned char> CalculateFAmapFromDTI(const Volume<DTItensor> &tensors) {
  auto map = Volume<unsigned char>::like(tensors);
  int begun = 0;  // counted, so that the lines are the same whichever thread comes first
#pragma omp parallel for schedule(dynamic)
  for (int k = 0; k < map.slices(); k++) {
#pragma omp critical
    printf("z=%d\n", begun++);
    DenseMatrix matrix(3, 3), vectors(3, 3);
    for (int i = 0; i < map.rows(); i++)
      for (int j = 0; j < map.columns(); j++) {
        const DTItensor &t = tensors[k][i][j];
        // Most of a volume is background.
        if (t.Dxx != 0 || t.Dyy != 0 || t.Dzz != 0 || t.Dxy != 0 || t.Dxz != 0 || t.Dyz != 0)
          map[k][i][j] = anisotropy(t, matrix, vectors);
      }
  }
  return map;
}

int main(int argc, char **argv) {
  int side = 256;
  readCommandLine(argc, argv, 2, usage, {{'s', &side}});
  const auto tensors = ReadImg<DTItensor>(argv[1], side, side);
  printf("image_size=%d,  z_size=%d\n", side, tensors.slices());
  puts("\n\ncalculating FA map...");
  WriteImg(argv[2], CalculateFAmapFromDTI(tensors));
}
