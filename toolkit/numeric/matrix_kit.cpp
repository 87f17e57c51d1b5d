/*
 * Implements the matrix helpers mostly as thin named wrappers, so that one template serves several
 * element types or operations. Elements are reached row by row through m[r], which requires only
 * that the elements within a row are contiguous. The Create functions and the KOLT allocators hand
 * ownership to the caller, who must use the matching free function; the other functions write to
 * storage that the caller provides. gaussj and four2 pass the caller's matrices on to the shared
 * numeric routines, and four2 first converts the index base.
 */
#include "toolkit/numeric/matrix_kit.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <vector>

#include "toolkit/numeric/range_vector.h"

void CreateMatrix(DenseMatrix **matrix, int rows, int cols) {
  *matrix = new DenseMatrix(rows, cols);
}
void Create_i_Matrix(IntMatrix **matrix, int rows, int cols) {
  *matrix = new IntMatrix(rows, cols);
}
void Create_uc_Matrix(UcharMatrix **matrix, int rows, int cols) {
  *matrix = new UcharMatrix(rows, cols);
}
void FreeMatrix(DenseMatrix *matrix) {
  // Deleting null does nothing, so a matrix pointer that is null may be passed.
  delete matrix;
}
void Free_i_Matrix(IntMatrix *matrix) {
  delete matrix;
}
void Free_uc_Matrix(UcharMatrix *matrix) {
  delete matrix;
}

namespace {

template <class T>
void clear(MatrixOf<T> &m) {
  for (int r = 0; r < m.rows; r++) std::fill_n(m[r], m.cols, T(0));
}

template <class Operation>
void combine(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b, const char *mismatch,
             Operation operation) {
  // Both inputs are compared with c before the first element is written. Each result depends only
  // on the same position in a and b, which is why c may be one of them.
  if (a.rows != c.rows || a.cols != c.cols || b.rows != c.rows || b.cols != c.cols)
    nrerrorKOLT(mismatch);
  for (int r = 0; r < c.rows; r++) std::transform(a[r], a[r] + a.cols, b[r], c[r], operation);
}

template <class T>
void flipLeftRight(MatrixOf<T> &m) {
  for (int r = 0; r < m.rows; r++) std::reverse(m[r], m[r] + m.cols);
}

template <class T>
void flipUpDown(MatrixOf<T> &m) {
  // Stops at half the rows, because going on would swap them back. With 5 rows it swaps 0 with 4
  // and 1 with 3, and row 2 stays.
  for (int r = 0; r < m.rows / 2; r++) std::swap_ranges(m[r], m[r] + m.cols, m[m.rows - 1 - r]);
}

}  // namespace

void Mat_Zeros_i(IntMatrix &m) {
  clear(m);
}
void Mat_Zeros_uc(UcharMatrix &m) {
  clear(m);
}

void Mat_Abs(DenseMatrix &m) {
  for (int r = 0; r < m.rows; r++)
    for (int c = 0; c < m.cols; c++) m[r][c] = std::fabs(m[r][c]);
}

void Mat_Sum(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b) {
  combine(c, a, b, "Mat_Sum fail!", std::plus<double>());
}
void Mat_Substract(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b) {
  combine(c, a, b, "Mat_Substract fail!", std::minus<double>());
}
void Mat_Product(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b) {
  combine(c, a, b, "Mat_Product fail!", std::multiplies<double>());
}

void Mat_Mean(double *mean, const DenseMatrix &m) {
  double sum = 0;
  // An empty matrix leads to 0 / 0, so its mean is NaN.
  for (int r = 0; r < m.rows; r++)
    for (int c = 0; c < m.cols; c++) sum += m[r][c];
  *mean = sum / (m.rows * m.cols);
}

void Mat_Variance(double *deviation, const DenseMatrix &m) {
  double mean, sum = 0;
  Mat_Mean(&mean, m);
  // Divides by the number of elements, not by one less. The elements 1 and 3 have mean 2 and
  // squared deviations 1 + 1, so the result is sqrt(2 / 2) = 1.
  for (int r = 0; r < m.rows; r++)
    for (int c = 0; c < m.cols; c++) sum += (m[r][c] - mean) * (m[r][c] - mean);
  *deviation = std::sqrt(sum / (m.rows * m.cols));
}

void Mat_Vector(const DenseMatrix &m, float *v) {
  // copy_n returns the position after the last element written, so v moves on by one row each
  // time. It needs room for rows * cols floats.
  for (int r = 0; r < m.rows; r++) v = std::copy_n(m[r], m.cols, v);
}

void vector_Print(const float *v, int n) {
  putchar('\n');
  for (int i = 0; i < n; i++) printElement(v[i]);
}

void Mat_Fliplr(DenseMatrix &m) {
  flipLeftRight(m);
}
void Mat_Flipud(DenseMatrix &m) {
  flipUpDown(m);
}
void Mat_uc_Fliplr(UcharMatrix &m) {
  flipLeftRight(m);
}
void Mat_uc_Flipud(UcharMatrix &m) {
  flipUpDown(m);
}

void Mat_Shift(DenseMatrix &to, const DenseMatrix &from, int shift) {
  for (int r = 0; r < from.rows; r++) {
    // The shift must not be negative, because % would then give a negative index. With 4 columns
    // and shift 1, a row 0 1 2 3 becomes 1 2 3 0.
    const double *row = from[(r + shift) % from.rows];
    std::rotate_copy(row, row + shift % from.cols, row + from.cols, to[r]);
  }
}

void Mat_i_Copy(IntMatrix &to, const IntMatrix &from, int toRow, int toColumn, int r0, int c0,
                int r1, int c1) {
  Mat_Copy(to, from, toRow, toColumn, r0, c0, r1, c1);
}
void Mat_uc_Copy(UcharMatrix &to, const UcharMatrix &from, int toRow, int toColumn, int r0, int c0,
                 int r1, int c1) {
  Mat_Copy(to, from, toRow, toColumn, r0, c0, r1, c1);
}

void gaussj(float **a, int n, float **b, int m) {
  requireRegular(eliminate(a, n, b, m));
}

void four2(double **outReal, double **outImaginary, double **inReal, double **inImaginary, int rows,
           int cols, int sign) {
  // Builds a table of row pointers in which [0][0] is the caller's [1][1]. No elements are copied,
  // so the results go straight into the caller's matrices.
  const auto fromZero = [=](double **matrix) {
    std::vector<double *> rowsOf(rows);
    for (int r = 0; r < rows; r++) rowsOf[r] = matrix[r + 1] + 1;
    return rowsOf;
  };
  // The temporary tables live until the end of this statement, so their pointers stay valid during
  // the call.
  transformPlane(fromZero(outReal).data(), fromZero(outImaginary).data(), fromZero(inReal).data(),
                 fromZero(inImaginary).data(), rows, cols, sign);
}

float *vectorKOLT(long nl, long nh) {
  return makeRangeVector<float>(nl, nh, nrerrorKOLT, "allocation failure in vectorKOLT()");
}
double *dvectorKOLT(long nl, long nh) {
  return makeRangeVector<double>(nl, nh, nrerrorKOLT, "allocation failure in dvectorKOLT()");
}
// This vector has a spare element at its start, v[nl - 1].
int *ivectorKOLT(long nl, long nh) {
  return makeRangeVector<int>(nl - 1, nh, nrerrorKOLT, "allocation failure in ivector()");
}
float **matrixKOLT(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<float>(nrl, nrh, ncl, nch, nrerrorKOLT, "allocation failure 1 in matrix()",
                                "allocation failure 2 in matrix()");
}
double **dmatrixKOLT(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<double>(nrl, nrh, ncl, nch, nrerrorKOLT,
                                 "allocation failure 1 in dmatrix()",
                                 "allocation failure 2 in dmatrix()");
}

void free_vectorKOLT(float *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_dvectorKOLT(double *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_ivectorKOLT(int *v, long nl, long) {
  // The block starts at the spare element, so the same 1 must be subtracted here as in
  // ivectorKOLT.
  freeRangeVector(v, nl - 1);
}
void free_matrixKOLT(float **m, long nrl, long nrh, long ncl, long) {
  // Each row is a block of its own, so nrh is needed to free them all before the table that points
  // to them.
  freeRangeMatrix(m, nrl, nrh, ncl);
}
void free_dmatrixKOLT(double **m, long nrl, long nrh, long ncl, long) {
  freeRangeMatrix(m, nrl, nrh, ncl);
}

void sort(double *s, int *k, const double *a, int n) {
  std::iota(k, k + n, 0);
  // Sorts the positions and leaves a unchanged; equal values keep their order. For a = 3 1 1, k
  // becomes 1 2 0 and s becomes 1 1 3.
  std::stable_sort(k, k + n, [=](int i, int j) { return a[i] < a[j]; });
  // s must not overlap a, which is still being read here.
  for (int i = 0; i < n; i++) s[i] = a[k[i]];
}

void minimun(double *smallest, int *position, const double *a, int n) {
  // Needs n >= 1, since the result is dereferenced. Among equal values the first one is found, and
  // its position counts from 0.
  const double *found = std::min_element(a, a + n);
  *smallest = *found;
  *position = int(found - a);
}

double log2KOLT(double x) {
  return std::log10(x) / std::log10(2.0);
}
