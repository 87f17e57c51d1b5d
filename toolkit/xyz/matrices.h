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
// B may be larger.
inline void Copy_Mat(const DenseMatrix &A, DenseMatrix &B) {
  Mat_Copy(B, A, 0, 0, 0, 0, A.rows - 1, A.cols - 1);
}
// A * B, or a matrix without data when their sizes do not match.
DenseMatrix Mat_times_Mat(const DenseMatrix &A, const DenseMatrix &B);
void Mat_Print(const DenseMatrix &M);

// The elimination of matrix_numeric.h, with 1 for success and 0 for a singular matrix.
inline int gaussj(float **a, int n, float **b, int m) {
  return eliminate(a, n, b, m) == 0;
}
// 1 when B is the inverse of a square A, 0 when it is the pseudo-inverse. A singular matrix ends
// the program.
int Mat_Inverse_Singular(const DenseMatrix &A, DenseMatrix &B);

}  // namespace xyz
