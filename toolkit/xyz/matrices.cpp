/*
 * Creates, multiplies, prints and inverts dense matrices, leaving the arithmetic to the numeric
 * library and adding size checks and messages.
 */
#include "toolkit/xyz/matrices.h"

#include <cstdio>
#include <cstdlib>

namespace xyz {

void set_I_matrix(DenseMatrix &M) {
  for (int i = 0; i < M.rows; i++)
    for (int j = 0; j < M.cols; j++) M[i][j] = i == j;
}

// A size mismatch is only printed, so callers must check the result for being empty.
DenseMatrix Mat_times_Mat(const DenseMatrix &A, const DenseMatrix &B) {
  if (A.cols != B.rows) {
    puts("can not multiply A and B");
    return DenseMatrix();
  }
  DenseMatrix product(A.rows, B.cols);
  Mat_A_equal_BxC(product, A, B);
  return product;
}

void Mat_Print(const DenseMatrix &M) {
  puts("[");
  for (int i = 0; i < M.rows; i++) {
    for (int j = 0; j < M.cols; j++) printf("%16.12f,", M[i][j]);
    puts(";");
  }
  puts("]");
}

int Mat_Inverse_Singular(const DenseMatrix &A, DenseMatrix &B) {
  if (A.rows != A.cols) {
    Mat_Inverse(A, B, Mat_Print);
    return 0;
  }
  // For a square A, B must already have the same size, because it is not resized here.
  if (B.rows != A.rows || B.cols != A.cols) nrerrorKOLT("marix size not matching");
  if (tryInverse(A, B) != 0) {
    puts("singular matrix");
    for (int i = 0; i < B.rows; i++) printf("%7.3f \n", B[i][0]);
    exit(1);
  }
  return 1;
}

}  // namespace xyz
