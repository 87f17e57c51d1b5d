/*
 * Clears, copies and prints matrices of doubles row by row, with one number format shared by the
 * whole program.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "lib/numeric/matrix_numeric.h"

void Mat_Zeros(DenseMatrix &m) {
  for (int r = 0; r < m.rows; r++) std::fill_n(m[r], m.cols, 0);
}

void Mat_EqualCopy(DenseMatrix &to, const DenseMatrix &from) {
  if (to.rows != from.rows || to.cols != from.cols) {
    puts("Matrix copy: matrix dimension error!");
    exit(1);
  }
  for (int r = 0; r < from.rows; r++) std::copy_n(from[r], from.cols, to[r]);
}

namespace {

// Nothing sets this back to false, so one call to printMatricesInFull changes the later output of
// printElement everywhere, including the factors that decompose prints.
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
