// Dense matrices and the numerical routines on them: linear algebra, Fourier transforms, vectors
// with an index range, random deviates, and the error exit they all share.
#pragma once

#include <utility>

#include "lib/numeric/arrays.h"

// Three lines on the error stream, the message in the middle, and status 1.
[[noreturn]] void nrerrorKOLT(const char *message);

// Matrices of doubles, ints and bytes. They free themselves: DenseMatrix A(4, 4); A[0][3] = 1;

template <class T>
struct MatrixOf {
  T **data = nullptr;
  int rows = 0, cols = 0;

  MatrixOf() = default;
  MatrixOf(int rows, int cols);  // all elements 0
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
using IntMatrix = MatrixOf<int>;
using UcharMatrix = MatrixOf<unsigned char>;

// For matrices whose life does not follow a scope.
void CreateMatrix(DenseMatrix **matrix, int rows, int cols);
void Create_i_Matrix(IntMatrix **matrix, int rows, int cols);
void Create_uc_Matrix(UcharMatrix **matrix, int rows, int cols);
void FreeMatrix(DenseMatrix *matrix);
void Free_i_Matrix(IntMatrix *matrix);
void Free_uc_Matrix(UcharMatrix *matrix);

// Element by element. Results go into matrices that have the right size already; a result may be
// one of the inputs.

void Mat_Zeros(DenseMatrix &m);
void Mat_Zeros_i(IntMatrix &m);
void Mat_Zeros_uc(UcharMatrix &m);
void Mat_Abs(DenseMatrix &m);
void Mat_Sum(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b);
void Mat_Substract(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b);
void Mat_Product(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b);

void Mat_Mean(double *mean, const DenseMatrix &m);
// The standard deviation, in spite of the name.
void Mat_Variance(double *deviation, const DenseMatrix &m);

// v[column + row * cols] = m[row][column]
void Mat_Vector(const DenseMatrix &m, float *v);

void Mat_Fliplr(DenseMatrix &m);
void Mat_Flipud(DenseMatrix &m);
void Mat_uc_Fliplr(UcharMatrix &m);
void Mat_uc_Flipud(UcharMatrix &m);

// Moves element (shift, shift) to (0, 0), rows and columns wrapping around. `to` is another matrix
// of the same size.
void Mat_Shift(DenseMatrix &to, const DenseMatrix &from, int shift);

// Copies rows r0 ... r1 and columns c0 ... c1 to (toRow, toColumn). A block that does not fit is
// not copied at all; a corner outside `to` ends the program.
void Mat_Copy(DenseMatrix &to, const DenseMatrix &from, int toRow, int toColumn, int r0, int c0,
              int r1, int c1);
void Mat_i_Copy(IntMatrix &to, const IntMatrix &from, int toRow, int toColumn, int r0, int c0,
                int r1, int c1);
void Mat_uc_Copy(UcharMatrix &to, const UcharMatrix &from, int toRow, int toColumn, int r0, int c0,
                 int r1, int c1);
void Mat_EqualCopy(DenseMatrix &to, const DenseMatrix &from);

// Matrices print as "%12.3f " for every element, or in full with "%f": a program that prints them
// in full says so first thing.
void printMatricesInFull();
void Mat_Print(const DenseMatrix &m);
void vector_Print(const float *v, int n);
void printElement(double value);  // one number in the form of vector_Print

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
// The same, but a singular matrix ends the program.
void gaussj(float **a, int n, float **b, int m);

// a[1..m][1..n] = U diag(w) V^T: a becomes U; w[1..n] are not sorted.
void svdcmpKOLT(float **a, int m, int n, float *w, float **v);
// sqrt(p^2 + q^2) without overflow.
float pythag(float p, float q);

// The unscaled transform of the N complex numbers (d[1], d[2]), (d[3], d[4]) ..., with the
// exponent's sign.
void four1(double *d, int N, int sign);
void four2(double **outReal, double **outImaginary, double **inReal, double **inImaginary, int rows,
           int cols, int sign);

// Vectors and matrices of zeros whose indices run from nl to nh, both included. They are given
// back with the bounds they were made with.

float *vectorKOLT(long nl, long nh);
double *dvectorKOLT(long nl, long nh);
int *ivectorKOLT(long nl, long nh);
float **matrixKOLT(long nrl, long nrh, long ncl, long nch);
double **dmatrixKOLT(long nrl, long nrh, long ncl, long nch);
void free_vectorKOLT(float *v, long nl, long nh);
void free_dvectorKOLT(double *v, long nl, long nh);
void free_ivectorKOLT(int *v, long nl, long nh);
void free_matrixKOLT(float **m, long nrl, long nrh, long ncl, long nch);
void free_dmatrixKOLT(double **m, long nrl, long nrh, long ncl, long nch);

// s gets the n values of a in ascending order, k their positions in a.
void sort(double *s, int *k, const double *a, int n);
void minimun(double *smallest, int *position, const double *a, int n);

// The logarithm to base 2 as the quotient of two to base 10, which can miss a whole number by a
// rounding error.
double log2KOLT(double x);

// Random deviates, uniform between 0 and 1 (both excluded) and normal. One sequence for the whole
// program; a seed of 0 or below restarts it.
float ran1(long *seed);
float gasdev(long *seed);
