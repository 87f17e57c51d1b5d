// Dense matrices with routines for linear algebra and Fourier transforms, and random numbers. Names
// that end in KOLT distinguish functions from those of the same name in cres.h.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <utility>

#include "lib/numeric/arrays.h"

// Prints the message between two fixed lines to the error stream and ends the program with
// status 1.
[[noreturn]] void nrerrorKOLT(const char *message);

// Name of the function in the error message if there is not enough memory.
template <class T>
constexpr const char *matrixMaker = "CreateMatrix()";

// A matrix that frees its own memory. Example: DenseMatrix A(4, 4); A[0][3] = 1;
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
// Copies rows r0 to r1 and columns c0 to c1 of `from` to the block of `to` that starts at
// (toRow, toColumn). If the block does not fit into `to`, or `from` lacks some of the elements,
// nothing is copied. If the block's first element is outside `to`, the program ends.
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

// Elements are printed with "%12.3f " or, after a call to printMatricesInFull, with "%f ".
// Mat_Print then adds a second space.
void printMatricesInFull();
void Mat_Print(const DenseMatrix &m);
void printElement(double value);  // prints the number and a space

// Linear algebra. Inverses and decompositions are computed in single precision.

void Mat_A_equal_BxC(DenseMatrix &A, const DenseMatrix &B, const DenseMatrix &C);
void Mat_times_Vector(float *out, const DenseMatrix &M, const float *in);

// R receives the inverse of A; both may be the same matrix. If A is not square, R receives the
// least-squares pseudo-inverse, and the intermediate matrices are printed. A singular matrix ends
// the program.
void Mat_Inverse(const DenseMatrix &A, DenseMatrix &R,
                 void (*print)(const DenseMatrix &) = Mat_Print);
// Inverts a square matrix. Returns the result of `eliminate`: if it is not 0, A has no inverse and
// R contains the partly reduced matrix.
int tryInverse(const DenseMatrix &A, DenseMatrix &R);

// Singular value decomposition A = U W V^T of a square matrix. The singular values are on W's
// diagonal, not sorted. If `verbose` is 1, this and the next two functions print the factors.
void Mat_UVdecomposition(const DenseMatrix &A, DenseMatrix &U, DenseMatrix &W, DenseMatrix &V,
                         int verbose);
// R receives the orthogonal matrix nearest to A, which can include a reflection. R may be A.
void Mat_RemoveScalingsInMatrix(const DenseMatrix &A, DenseMatrix &R, int verbose);
// Finds the eigenvalues, in descending order, and the eigenvectors of a symmetric, positive
// semi-definite matrix A. The eigenvectors are the columns of `vectors`.
void Mat_Calculate_EigenVectors_EigenValues(const DenseMatrix &A, float *values,
                                            DenseMatrix &vectors, int verbose);

// Fourier transforms. All sizes must be powers of 2. The outputs may be the same matrices as the
// inputs.

void Mat_FFT2(DenseMatrix &outReal, DenseMatrix &outImaginary, const DenseMatrix &inReal,
              const DenseMatrix &inImaginary);
void Mat_IFFT2(DenseMatrix &outReal, DenseMatrix &outImaginary, const DenseMatrix &inReal,
               const DenseMatrix &inImaginary);

// Low-level routines. Their vectors and matrices are indexed from 1.

// Gauss-Jordan elimination with full pivoting. a[1..n][1..n] is replaced by its inverse, and the
// columns of b[1..n][1..m] by the solutions. Returns 0 on success. If `a` is singular or contains
// NaN, returns the number of the test that failed, 1 or 2, and leaves a and b partly reduced.
int eliminate(float **a, int n, float **b, int m);
// Ends the program if `singular`, the result of `eliminate`, is not 0.
void requireRegular(int singular);

// Singular value decomposition a[1..m][1..n] = U diag(w) V^T. a is replaced by U; w[1..n] is not
// sorted.
void svdcmpKOLT(float **a, int m, int n, float *w, float **v);
// sqrt(p^2 + q^2) without overflow.
float pythag(float p, float q);

// Transforms the N complex numbers (d[1], d[2]), (d[3], d[4]) ... without scaling. `sign` is the
// sign of the exponent.
void four1(double *d, int N, int sign);

// Transforms all rows and then all columns of a matrix, indexed from 0, without scaling.
void transformPlane(double **outReal, double **outImaginary, const double *const *inReal,
                    const double *const *inImaginary, int rows, int cols, int sign);

// Random numbers: uniform between 0 and 1 (both excluded), and normal. The whole program shares one
// sequence. A seed of 0 or less restarts it, but gasdev may first return one more number of the old
// sequence.
float ran1(long *seed);
float gasdev(long *seed);
