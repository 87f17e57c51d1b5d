/*
 * Computes Fourier transforms of complex data with a radix-2 method, and builds two-dimensional
 * transforms from them. Real and imaginary parts arrive in separate matrices; transformPlane
 * interleaves them in a buffer for four1, first for the rows, then for the columns of that first
 * result. Scaling is left to Mat_IFFT2, so applying it after Mat_FFT2 restores the input up to
 * rounding.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "lib/numeric/matrix_numeric.h"

void four1(double *d, int N, int sign) {
  if (N < 1 || (N & (N - 1)) != 0) nrerrorKOLT("four1: the length must be a power of 2");

  // Bit-reversal permutation: reverse the bits of each number's index.
  const int n = 2 * N;
  // j is a counter whose carries run from the highest bit down. For N = 4, i = 1, 3, 5, 7 meets j
  // = 1, 5, 3, 7, so just the numbers at 3 and 5 change places. The test j > i keeps a pair from
  // being swapped back.
  for (int i = 1, j = 1; i < n; i += 2) {
    if (j > i) {
      std::swap(d[j], d[i]);
      std::swap(d[j + 1], d[i + 1]);
    }
    int m = N;
    for (; m >= 2 && j > m; m /= 2) j -= m;
    j += m;
  }

  for (int block = 2; block < n; block *= 2) {
    const double angle = 6.28318530717959 / (sign * block);
    const double half = std::sin(0.5 * angle);
    // stepReal is cos(angle) - 1. The half-angle form keeps its digits when the angle is small and
    // the cosine is close to 1.
    const double stepReal = -2 * half * half, stepImaginary = std::sin(angle);
    double real = 1, imaginary = 0;
    for (int m = 1; m < block; m += 2) {
      for (int i = m; i <= n; i += 2 * block) {
        const int j = i + block;
        const double x = real * d[j] - imaginary * d[j + 1];
        const double y = real * d[j + 1] + imaginary * d[j];
        d[j] = d[i] - x;
        d[j + 1] = d[i + 1] - y;
        d[i] += x;
        d[i + 1] += y;
      }
      // The next line still needs the old real part.
      const double before = real;
      real = real * stepReal - imaginary * stepImaginary + real;
      imaginary = imaginary * stepReal + before * stepImaginary + imaginary;
    }
  }
}

void transformPlane(double **outReal, double **outImaginary, const double *const *inReal,
                    const double *const *inImaginary, int rows, int cols, int sign) {
  std::vector<double> line(2 * cols + 1);
  for (int r = 0; r < rows; r++) {
    // Both parts of a row are in the buffer before either output row is written, which is what
    // allows the outputs to be the inputs.
    for (int c = 0; c < cols; c++) {
      line[2 * c + 1] = inReal[r][c];
      line[2 * c + 2] = inImaginary[r][c];
    }
    four1(line.data(), cols, sign);
    for (int c = 0; c < cols; c++) {
      outReal[r][c] = line[2 * c + 1];
      outImaginary[r][c] = line[2 * c + 2];
    }
  }
  // Transform several columns at a time: their elements in one row share a cache line.
  constexpr int group = 8;
  std::vector<double> lines[group];
  for (auto &column : lines) column.resize(2 * rows + 1);
  for (int c = 0; c < cols; c += group) {
    const int count = std::min(group, cols - c);
    for (int r = 0; r < rows; r++)
      for (int k = 0; k < count; k++) {
        lines[k][2 * r + 1] = outReal[r][c + k];
        lines[k][2 * r + 2] = outImaginary[r][c + k];
      }
    for (int k = 0; k < count; k++) four1(lines[k].data(), rows, sign);
    for (int r = 0; r < rows; r++)
      for (int k = 0; k < count; k++) {
        outReal[r][c + k] = lines[k][2 * r + 1];
        outImaginary[r][c + k] = lines[k][2 * r + 2];
      }
  }
}

void Mat_FFT2(DenseMatrix &outReal, DenseMatrix &outImaginary, const DenseMatrix &inReal,
              const DenseMatrix &inImaginary) {
  transformPlane(outReal.data, outImaginary.data, inReal.data, inImaginary.data, inReal.rows,
                 inReal.cols, 1);
}

void Mat_IFFT2(DenseMatrix &outReal, DenseMatrix &outImaginary, const DenseMatrix &inReal,
               const DenseMatrix &inImaginary) {
  const int rows = inReal.rows, cols = inReal.cols;
  transformPlane(outReal.data, outImaginary.data, inReal.data, inImaginary.data, rows, cols, -1);
  for (DenseMatrix *out : {&outReal, &outImaginary})
    for (int r = 0; r < rows; r++)
      for (int c = 0; c < cols; c++) (*out)[r][c] /= rows * cols;
}
