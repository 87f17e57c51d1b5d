#include "lib/field/affine_file.h"
#include "lib/program/option_lines.h"

namespace {

// How much the matrix enlarges a volume: the product of its singular values.
float Determinant(const DenseMatrix &matrix) {
  DenseMatrix vectors(3, 3);
  float values[3];
  Mat_Calculate_EigenVectors_EigenValues(matrix, values, vectors, 0);
  return values[0] * values[1] * values[2];
}

}  // namespace

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 1, "<affine_file>", {});
  printMatricesInFull();
  AffineFile affine;
  const bool found = Open_Transformation(argv[1], affine);
  printTransformation(affine);
  printf("matrix magnitude=%f\n", Determinant(affine.M));
  if (!found) fail("%s: not an affine file that can be read", argv[1]);
}
