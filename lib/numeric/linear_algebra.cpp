/*
 * Multiplies, inverts and decomposes matrices. Inversion and decomposition copy a matrix of
 * doubles indexed from 0 into a WorkingCopy of floats indexed from 1, let eliminate or svdcmpKOLT
 * overwrite that copy, and convert the result back. A singular matrix is reported as a number that
 * passes from eliminate through tryInverse to requireRegular, which ends the program; a caller
 * that wants to go on uses tryInverse alone. The functions at the end share decompose and differ
 * in how they combine its factors.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/numeric/singular_values.h"

int eliminate(float **a, int n, float **b, int m) {
  std::vector<bool> used(n + 1);
  std::vector<int> pivotRow(n), pivotColumn(n);
  for (int step = 0; step < n; step++) {
    float largest = 0;
    int row = 0, column = 0;
    // One flag covers both a row and a column, because the pivot row is moved to the row with its
    // column's number. Since >= accepts 0, a remainder of zeros still yields a pivot and leads to
    // result 2, while NaN fails the comparison and leaves column at 0.
    for (int j = 1; j <= n; j++)
      for (int k = 1; k <= n; k++)
        if (!used[j] && !used[k] && std::fabs(a[j][k]) >= largest) {
          largest = std::fabs(a[j][k]);
          row = j;
          column = k;
        }
    if (column == 0) return 1;  // no pivot was found: all remaining elements are NaN
    used[column] = true;
    if (row != column) {
      std::swap_ranges(a[row] + 1, a[row] + n + 1, a[column] + 1);
      // Because b's rows move along, the solution for unknown k ends up in row k, and b needs no
      // reordering at the end.
      std::swap_ranges(b[row] + 1, b[row] + m + 1, b[column] + 1);
    }
    pivotRow[step] = row;
    pivotColumn[step] = column;
    if (a[column][column] == 0) return 2;

    const float inverse = 1 / a[column][column];
    // The inverse is built inside a. The pivot column would turn into a column of the identity
    // matrix, so its place is used for the inverse instead: the 1 written here becomes 1 / pivot
    // by the scaling, and the 0 written to the other rows becomes -factor / pivot. The old values
    // must be saved in inverse and factor first.
    a[column][column] = 1;
    for (int k = 1; k <= n; k++) a[column][k] *= inverse;
    for (int k = 1; k <= m; k++) b[column][k] *= inverse;
    for (int j = 1; j <= n; j++) {
      if (j == column) continue;
      const float factor = a[j][column];
      a[j][column] = 0;
      for (int k = 1; k <= n; k++) a[j][k] -= a[column][k] * factor;
      for (int k = 1; k <= m; k++) b[j][k] -= b[column][k] * factor;
    }
  }
  // Swapping rows of a matrix swaps columns of its inverse, so the swaps are undone on columns,
  // the last one first. For the rows (0, 2) and (1, 0), elimination leaves (1, 0) and (0, 0.5);
  // exchanging the columns gives the inverse, (0, 1) and (0.5, 0).
  for (int step = n - 1; step >= 0; step--)
    if (pivotRow[step] != pivotColumn[step])
      for (int j = 1; j <= n; j++) std::swap(a[j][pivotRow[step]], a[j][pivotColumn[step]]);
  return 0;
}

void requireRegular(int singular) {
  if (singular == 1) nrerrorKOLT("gaussj: Singular Matrix-1");
  if (singular == 2) nrerrorKOLT("gaussj: Singular Matrix-2");
}

void svdcmpKOLT(float **a, int m, int n, float *w, float **v) {
  if (!decomposeSingularValues<float>(a, m, n, w, v))
    nrerrorKOLT("no convergence in 30 svdcmp iterations");
}

// A must not be the same matrix as B or C, because its elements are written while theirs are still
// being read.
void Mat_A_equal_BxC(DenseMatrix &A, const DenseMatrix &B, const DenseMatrix &C) {
  if (B.cols != C.rows || A.rows != B.rows || A.cols != C.cols) {
    puts("Matrix operation error!");
    exit(1);
  }
  for (int i = 0; i < A.rows; i++)
    for (int j = 0; j < A.cols; j++) {
      double sum = 0;
      for (int k = 0; k < B.cols; k++) sum += B[i][k] * C[k][j];
      A[i][j] = sum;
    }
}

void Mat_times_Vector(float *out, const DenseMatrix &M, const float *in) {
  for (int i = 0; i < M.rows; i++) {
    double sum = 0;
    for (int j = 0; j < M.cols; j++) sum += M[i][j] * in[j];
    out[i] = float(sum);
  }
}

namespace {

// A copy in single precision, indexed from 1, as the low-level routines expect it.
class WorkingCopy {
 public:
  // The extra row and column make the indices up to rows and cols valid; row 0 and column 0 hold
  // no data.
  WorkingCopy(int rows, int cols) : matrix_(rows + 1, cols + 1) {}
  explicit WorkingCopy(const DenseMatrix &A) : WorkingCopy(A.rows, A.cols) {
    for (int i = 0; i < A.rows; i++)
      for (int j = 0; j < A.cols; j++) matrix_[i + 1][j + 1] = float(A[i][j]);
  }
  operator float **() { return matrix_.data; }

 private:
  MatrixOf<float> matrix_;
};

}  // namespace

int tryInverse(const DenseMatrix &A, DenseMatrix &R) {
  // eliminate also expects right-hand sides, so it gets one column of zeros whose solution is
  // ignored.
  WorkingCopy a(A), unused(A.rows, 1);
  const int singular = eliminate(a, A.rows, unused, 1);
  for (int i = 0; i < R.rows; i++)
    for (int j = 0; j < R.cols; j++) R[i][j] = a[i + 1][j + 1];
  return singular;
}

void Mat_Inverse(const DenseMatrix &A, DenseMatrix &R, void (*print)(const DenseMatrix &)) {
  if (R.rows != A.cols || R.cols != A.rows) nrerrorKOLT("marix size not matching");
  if (A.rows == A.cols) return requireRegular(tryInverse(A, R));
  const auto printLabelled = [=](const char *label, const DenseMatrix &m) {
    puts(label);
    print(m);
  };

  // R becomes the inverse of A^T A, times A^T. For a 4 x 3 matrix A, AtA is 3 x 3 and R is 3 x 4.
  // The columns of A must be linearly independent, or AtA has no inverse.
  DenseMatrix At(A.cols, A.rows), AtA(A.cols, A.cols);
  for (int i = 0; i < A.rows; i++)
    for (int j = 0; j < A.cols; j++) At[j][i] = A[i][j];
  Mat_A_equal_BxC(AtA, At, A);
  printLabelled("At", At);
  printLabelled("A", A);
  printLabelled("AtA", AtA);
  requireRegular(tryInverse(AtA, AtA));
  printLabelled("AtAI", AtA);
  Mat_A_equal_BxC(R, AtA, At);
}

namespace {

struct Decomposition {
  WorkingCopy u, v;
  std::vector<float> w;
};

template <class Element>
void printRows(int rows, int cols, Element element) {
  for (int i = 1; i <= rows; i++) {
    for (int j = 1; j <= cols; j++) printElement(element(i, j));
    putchar('\n');
  }
}

Decomposition decompose(const DenseMatrix &A, int verbose) {
  const int m = A.rows, n = A.cols;
  Decomposition result{WorkingCopy(A), WorkingCopy(n, n), std::vector<float>(n + 1)};
  float **u = result.u, **v = result.v, *w = result.w.data();
  // This reads through the pointer, so it yields A before the call to svdcmpKOLT and U after it.
  // The original must therefore be printed first.
  const auto elementOfU = [=](int i, int j) { return u[i][j]; };
  if (verbose == 1) {
    puts("\nCheck product against original matrix:\nOriginal matrix:");
    printRows(m, n, elementOfU);
  }
  svdcmpKOLT(u, m, n, w, v);
  if (verbose == 1) {
    puts("Product u*w*(v-transpose):");
    printRows(m, n, [=](int i, int j) {
      float sum = 0;
      for (int k = 1; k <= n; k++) sum += u[i][k] * w[k] * v[j][k];
      return sum;
    });
    puts("Decomposition matrices:\nMatrix u");
    printRows(m, n, elementOfU);
    puts("Diagonal of matrix w");
    for (int j = 1; j <= n; j++) printElement(w[j]);
    puts("\nMatrix v-transpose");
    printRows(n, n, [=](int i, int j) { return v[j][i]; });
  }
  return result;
}

}  // namespace

void Mat_UVdecomposition(const DenseMatrix &A, DenseMatrix &U, DenseMatrix &W, DenseMatrix &V,
                         int verbose) {
  Decomposition found = decompose(A, verbose);
  for (int i = 0; i < A.cols; i++)
    for (int j = 0; j < A.cols; j++) {
      U[i][j] = found.u[i + 1][j + 1];
      W[i][j] = i == j ? found.w[j + 1] : 0;
      V[i][j] = found.v[i + 1][j + 1];
    }
  if (verbose == 1)
    for (const DenseMatrix *factor : {&U, &V, &W}) Mat_Print(*factor);
}

void Mat_RemoveScalingsInMatrix(const DenseMatrix &A, DenseMatrix &R, int verbose) {
  Decomposition found = decompose(A, verbose);
  for (int i = 0; i < A.rows; i++)
    for (int j = 0; j < A.cols; j++) {
      double sum = 0;
      // Leaving w out of U w V^T replaces the singular values by 1. Twice a rotation matrix thus
      // gives the rotation itself.
      for (int k = 1; k <= A.cols; k++) sum += found.u[i + 1][k] * found.v[j + 1][k];
      R[i][j] = sum;
    }
}

void Mat_Calculate_EigenVectors_EigenValues(const DenseMatrix &A, float *values,
                                            DenseMatrix &vectors, int verbose) {
  Decomposition found = decompose(A, verbose);
  for (int k = 0; k < A.cols; k++) {
    // For a symmetric, positive semi-definite matrix, the singular values are the eigenvalues and
    // the columns of U are eigenvectors. As singular values are not negative, the mark -1 ranks
    // below them. If w[1..3] is 2, 5, 3, the columns are taken in the order 2, 3, 1.
    const auto largest = std::max_element(found.w.begin() + 1, found.w.end());
    const int column = int(largest - found.w.begin());
    values[k] = *largest;
    for (int row = 0; row < A.cols; row++) vectors[row][k] = found.u[row + 1][column];
    *largest = -1;  // do not find it again
  }
}
