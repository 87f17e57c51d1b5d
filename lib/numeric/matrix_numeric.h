// Dense matrices and the numerical routines on them: linear algebra, Fourier transforms, random
// deviates, and the error exit they all share. What ends in KOLT has a namesake in the kit for the
// curvature of surfaces (cres.h), which works in double precision.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <utility>

#include "lib/numeric/arrays.h"

// Three lines on the error stream, the message in the middle, and status 1.
[[noreturn]] void nrerrorKOLT(const char *message);

// What the message on missing memory names.
template <class T>
constexpr const char *matrixMaker = "CreateMatrix()";

// Matrices free themselves: DenseMatrix A(4, 4); A[0][3] = 1;
template <class T>
struct MatrixOf {
  T **data = nullptr;
  int rows = 0, cols = 0;

  MatrixOf() = default;
  // All elements are 0.
  MatrixOf(int rows, int cols) : rows(rows), cols(cols) {
    const int sizes[] = {rows, cols};
    data = static_cast<T **>(tryAllocateArray(2, sizes, sizeof(T)));
    if (!data) nrerrorKOLT((std::string("allocation failure in ") + matrixMaker<T>).c_str());
  }
  MatrixOf(MatrixOf &&other) noexcept { swap(other); }
  MatrixOf &operator=(MatrixOf &&other) noexcept {
    MatrixOf(std::move(other)).swap(*this);
    return *this;
  }
  ~MatrixOf() { freeArray(data); }

  T *operator[](int row) { return data[row]; }
  const T *operator[](int row) const { return data[row]; }

 private:
  void swap(MatrixOf &other) {
    std::swap(data, other.data);
    std::swap(rows, other.rows);
    std::swap(cols, other.cols);
  }
};

using DenseMatrix = MatrixOf<double>;

void Mat_Zeros(DenseMatrix &m);
// Copies rows r0 ... r1 and columns c0 ... c1 to (toRow, toColumn). A block that does not fit is
// not copied at all; a corner outside `to` ends the program.
template <class T>
void Mat_Copy(MatrixOf<T> &to, const MatrixOf<T> &from, int toRow, int toColumn, int r0, int c0,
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
void Mat_EqualCopy(DenseMatrix &to, const DenseMatrix &from);

// Matrices print as "%12.3f " for every element, or in full with "%f": a program that prints them
// in full says so first thing.
void printMatricesInFull();
void Mat_Print(const DenseMatrix &m);
void printElement(double value);  // one number, and a blank

// Linear algebra. Inverses and decompositions are computed in single precision.

void Mat_A_equal_BxC(DenseMatrix &A, const DenseMatrix &B, const DenseMatrix &C);
void Mat_times_Vector(float *out, const DenseMatrix &M, const float *in);

// R may be A. A singular matrix ends the program. Of a matrix that is not square, R gets the
// least-squares pseudo-inverse, and the matrices on the way to it are printed.
void Mat_Inverse(const DenseMatrix &A, DenseMatrix &R,
                 void (*print)(const DenseMatrix &) = Mat_Print);
// For square matrices only. Returns what eliminate returns; R is then as far as that came.
int tryInverse(const DenseMatrix &A, DenseMatrix &R);

// A = U W V^T, singular values unsorted on W's diagonal. `verbose` 1 prints the factors, here and
// in the next two.
void Mat_UVdecomposition(const DenseMatrix &A, DenseMatrix &U, DenseMatrix &W, DenseMatrix &V,
                         int verbose);
// The orthogonal matrix nearest to A, reflections included. R may be A.
void Mat_RemoveScalingsInMatrix(const DenseMatrix &A, DenseMatrix &R, int verbose);
// For a symmetric, positive semi-definite A: eigenvalues in descending order, eigenvectors as
// columns.
void Mat_Calculate_EigenVectors_EigenValues(const DenseMatrix &A, float *values,
                                            DenseMatrix &vectors, int verbose);

// Fourier transforms, for sizes that are powers of 2. The outputs may be the inputs.

void Mat_FFT2(DenseMatrix &outReal, DenseMatrix &outImaginary, const DenseMatrix &inReal,
              const DenseMatrix &inImaginary);
void Mat_IFFT2(DenseMatrix &outReal, DenseMatrix &outImaginary, const DenseMatrix &inReal,
               const DenseMatrix &inImaginary);

// The kernels beneath. Their vectors and matrices are indexed from 1.

// Gauss-Jordan elimination with full pivoting: a[1..n][1..n] becomes its inverse, the columns of
// b[1..n][1..m] the solutions. Returns 0, or which of its two tests found the matrix singular;
// a and b are then partly reduced.
int eliminate(float **a, int n, float **b, int m);
// Ends the program unless eliminate has returned 0.
void requireRegular(int singular);

// a[1..m][1..n] = U diag(w) V^T: a becomes U; w[1..n] are not sorted.
void svdcmpKOLT(float **a, int m, int n, float *w, float **v);
// sqrt(p^2 + q^2) without overflow.
float pythag(float p, float q);

// The unscaled transform of the N complex numbers (d[1], d[2]), (d[3], d[4]) ..., with the
// exponent's sign.
void four1(double *d, int N, int sign);

// The same for all rows and then all columns of a matrix.
void transformPlane(double **outReal, double **outImaginary, const double *const *inReal,
                    const double *const *inImaginary, int rows, int cols, int sign);

// Random deviates, uniform between 0 and 1 (both excluded) and normal. One sequence for the whole
// program; a seed of 0 or below restarts it.
float ran1(long *seed);
float gasdev(long *seed);
