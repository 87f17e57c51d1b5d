#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <functional>

#include "lib/numeric/matrix_numeric.h"

namespace {

const char *allocationFailure(double) {
  return "allocation failure in CreateMatrix()";
}
const char *allocationFailure(int) {
  return "allocation failure in Create_i_Matrix()";
}
const char *allocationFailure(unsigned char) {
  return "allocation failure in Create_uc_Matrix()";
}

}  // namespace

template <class T>
MatrixOf<T>::MatrixOf(int rows, int cols) : rows(rows), cols(cols) {
  const int sizes[] = {rows, cols};
  data = static_cast<T **>(tryAllocateArray(2, sizes, sizeof(T)));
  if (!data) nrerrorKOLT(allocationFailure(T()));
}
template struct MatrixOf<double>;
template struct MatrixOf<float>;
template struct MatrixOf<int>;
template struct MatrixOf<unsigned char>;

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
  for (int r = 0; r < m.rows / 2; r++) std::swap_ranges(m[r], m[r] + m.cols, m[m.rows - 1 - r]);
}

template <class T>
void copyBlock(MatrixOf<T> &to, const MatrixOf<T> &from, int toRow, int toColumn, int r0, int c0,
               int r1, int c1) {
  if (toRow < 0 || toRow >= to.rows || toColumn < 0 || toColumn >= to.cols) {
    puts("matrix dimension error!");
    exit(1);
  }
  const int height = r1 - r0 + 1, width = c1 - c0 + 1;
  if (r0 < 0 || c0 < 0 || r1 >= from.rows || c1 >= from.cols || height <= 0 || width <= 0) return;
  if (height > to.rows - toRow || width > to.cols - toColumn) return;
  for (int r = 0; r < height; r++) std::copy_n(from[r0 + r] + c0, width, to[toRow + r] + toColumn);
}

}  // namespace

void Mat_Zeros(DenseMatrix &m) {
  clear(m);
}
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
  for (int r = 0; r < m.rows; r++)
    for (int c = 0; c < m.cols; c++) sum += m[r][c];
  *mean = sum / (m.rows * m.cols);
}

void Mat_Variance(double *deviation, const DenseMatrix &m) {
  double mean, sum = 0;
  Mat_Mean(&mean, m);
  for (int r = 0; r < m.rows; r++)
    for (int c = 0; c < m.cols; c++) sum += (m[r][c] - mean) * (m[r][c] - mean);
  *deviation = std::sqrt(sum / (m.rows * m.cols));
}

void Mat_Vector(const DenseMatrix &m, float *v) {
  for (int r = 0; r < m.rows; r++) v = std::copy_n(m[r], m.cols, v);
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
    const double *row = from[(r + shift) % from.rows];
    std::rotate_copy(row, row + shift % from.cols, row + from.cols, to[r]);
  }
}

void Mat_Copy(DenseMatrix &to, const DenseMatrix &from, int toRow, int toColumn, int r0, int c0,
              int r1, int c1) {
  copyBlock(to, from, toRow, toColumn, r0, c0, r1, c1);
}
void Mat_i_Copy(IntMatrix &to, const IntMatrix &from, int toRow, int toColumn, int r0, int c0,
                int r1, int c1) {
  copyBlock(to, from, toRow, toColumn, r0, c0, r1, c1);
}
void Mat_uc_Copy(UcharMatrix &to, const UcharMatrix &from, int toRow, int toColumn, int r0, int c0,
                 int r1, int c1) {
  copyBlock(to, from, toRow, toColumn, r0, c0, r1, c1);
}

void Mat_EqualCopy(DenseMatrix &to, const DenseMatrix &from) {
  if (to.rows != from.rows || to.cols != from.cols) {
    puts("Matrix copy: matrix dimension error!");
    exit(1);
  }
  for (int r = 0; r < from.rows; r++) std::copy_n(from[r], from.cols, to[r]);
}

namespace {

bool printInFull = false;

}  // namespace

void printMatricesInFull() {
  printInFull = true;
}

void printElement(double value) {
  printf(printInFull ? "%f " : "%12.3f ", value);
}

void Mat_Print(const DenseMatrix &m) {
  putchar('\n');
  for (int r = 0; r < m.rows; r++) {
    for (int c = 0; c < m.cols; c++) {
      printElement(m[r][c]);
      if (printInFull) putchar(' ');
    }
    putchar('\n');
  }
}

void vector_Print(const float *v, int n) {
  putchar('\n');
  for (int i = 0; i < n; i++) printElement(v[i]);
}
