// More operations on the matrices of lib/numeric/matrix_numeric.h.
#pragma once

#include "lib/numeric/matrix_numeric.h"

namespace xyz {

inline void new_matrix(DenseMatrix &M, int rows, int cols) {
  M = DenseMatrix(rows, cols);
}
inline void clear_matrix(DenseMatrix &M) {
  Mat_Zeros(M);
}
void set_I_matrix(DenseMatrix &M);
// Copies A into B, which may be larger.
inline void Copy_Mat(const DenseMatrix &A, DenseMatrix &B) {
  Mat_Copy(B, A, 0, 0, 0, 0, A.rows - 1, A.cols - 1);
}
// A * B, or a matrix without elements if the sizes don't match.
DenseMatrix Mat_times_Mat(const DenseMatrix &A, const DenseMatrix &B);
void Mat_Print(const DenseMatrix &M);

// Like `eliminate` in matrix_numeric.h, but returns 1 on success and 0 for a singular matrix.
inline int gaussj(float **a, int n, float **b, int m) {
  return eliminate(a, n, b, m) == 0;
}
// Stores the inverse of a square matrix A in B and returns 1. If A is not square, stores its
// pseudo-inverse and returns 0. A singular square matrix ends the program.
int Mat_Inverse_Singular(const DenseMatrix &A, DenseMatrix &B);

}  // namespace xyz
