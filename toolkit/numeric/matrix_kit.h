// Additions to lib/numeric/matrix_numeric.h: matrices of other types, element-wise operations, and
// vectors with a chosen index range.
#pragma once

#include "lib/numeric/matrix_numeric.h"

using IntMatrix = MatrixOf<int>;
using UcharMatrix = MatrixOf<unsigned char>;
template <>
inline constexpr const char *matrixMaker<int> = "Create_i_Matrix()";
template <>
inline constexpr const char *matrixMaker<unsigned char> = "Create_uc_Matrix()";

// Create and free matrices that must outlive the current scope.
void CreateMatrix(DenseMatrix **matrix, int rows, int cols);
void Create_i_Matrix(IntMatrix **matrix, int rows, int cols);
void Create_uc_Matrix(UcharMatrix **matrix, int rows, int cols);
void FreeMatrix(DenseMatrix *matrix);
void Free_i_Matrix(IntMatrix *matrix);
void Free_uc_Matrix(UcharMatrix *matrix);

// Element-wise operations. Results are written to existing matrices of the right size; these may be
// the inputs themselves.

void Mat_Zeros_i(IntMatrix &m);
void Mat_Zeros_uc(UcharMatrix &m);
void Mat_Abs(DenseMatrix &m);
void Mat_Sum(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b);
void Mat_Substract(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b);
void Mat_Product(DenseMatrix &c, const DenseMatrix &a, const DenseMatrix &b);

void Mat_Mean(double *mean, const DenseMatrix &m);
// Returns the standard deviation, despite its name.
void Mat_Variance(double *deviation, const DenseMatrix &m);

// v[column + row * cols] = m[row][column]
void Mat_Vector(const DenseMatrix &m, float *v);

// Prints the vector on a new line, like a row of Mat_Print.
void vector_Print(const float *v, int n);

void Mat_Fliplr(DenseMatrix &m);
void Mat_Flipud(DenseMatrix &m);
void Mat_uc_Fliplr(UcharMatrix &m);
void Mat_uc_Flipud(UcharMatrix &m);

// Shifts rows and columns cyclically, so that element (shift, shift) moves to (0, 0). `to` must be
// another matrix of the same size.
void Mat_Shift(DenseMatrix &to, const DenseMatrix &from, int shift);

// See Mat_Copy.
void Mat_i_Copy(IntMatrix &to, const IntMatrix &from, int toRow, int toColumn, int r0, int c0,
                int r1, int c1);
void Mat_uc_Copy(UcharMatrix &to, const UcharMatrix &from, int toRow, int toColumn, int r0, int c0,
                 int r1, int c1);

// Gauss-Jordan elimination like `eliminate`, but a singular matrix ends the program.
void gaussj(float **a, int n, float **b, int m);

// Fourier transform like `transformPlane`, but for matrices whose indices start at 1.
void four2(double **outReal, double **outImaginary, double **inReal, double **inImaginary, int rows,
           int cols, int sign);

// Zero-filled vectors and matrices with indices from nl to nh inclusive. Free them with the
// same bounds.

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

// s receives the n values of a in ascending order, and k their positions in a.
void sort(double *s, int *k, const double *a, int n);
void minimun(double *smallest, int *position, const double *a, int n);

// log2(x), computed as log10(x) / log10(2). Rounding can make it slightly wrong for powers of 2.
double log2KOLT(double x);
