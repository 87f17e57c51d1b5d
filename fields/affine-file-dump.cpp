// Prints an affine file.
#include "lib/field/affine_file.h"
#include "lib/program/option_lines.h"

namespace {

// Returns the product of the matrix's singular values, the factor by which it scales volumes.
float Determinant(const DenseMatrix &matrix) {
  DenseMatrix vectors(3, 3);
  float values[3];
  Mat_Calculate_EigenVectors_EigenValues(matrix, values, vectors, 0);
  return values[0] * values[1] * values[2];
}

}  // namespace

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 1,
                  "<affine_file>\n\tPrints a matrix M and two centres. The file maps position p to "
                  "center2 + M^-1 (p - center1). Positions are (row, column, slice).",
                  {});
  printMatricesInFull();
  AffineFile affine;
  const bool found = Open_Transformation(argv[1], affine);
  printTransformation(affine);
  printf("matrix magnitude=%f\n", Determinant(affine.M));
  if (!found) fail("%s: cannot be read as an affine file", argv[1]);
}
