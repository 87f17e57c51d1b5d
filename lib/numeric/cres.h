// Small dense solvers in double precision, and the curvature of sampled surfaces.
//
// The kit's matrices and vectors are indexed from 1 unless said otherwise.
#pragma once

#include "lib/numeric/vectors.h"

namespace cres {

// Three lines on standard output, the message in the middle, and status 1.
[[noreturn]] void nrerror(const char *message);

// Vectors and matrices of zeros whose indices run from nl to nh, both included. They are given
// back with the bounds they were made with.
double *vector(long nl, long nh);
double *dvector(long nl, long nh);
int *ivector(long nl, long nh);
double **matrix(long nrl, long nrh, long ncl, long nch);
double **dmatrix(long nrl, long nrh, long ncl, long nch);
int **imatrix(long nrl, long nrh, long ncl, long nch);
void free_vector(double *v, long nl, long nh);
void free_dvector(double *v, long nl, long nh);
void free_ivector(int *v, long nl, long nh);
void free_matrix(double **m, long nrl, long nrh, long ncl, long nch);
void free_dmatrix(double **m, long nrl, long nrh, long ncl, long nch);
void free_imatrix(int **m, long nrl, long nrh, long ncl, long nch);

// A view of rows oldrl ... oldrh of a, its corner a[oldrl][oldcl] addressed as [newrl][newcl]. It
// shares a's elements; free_submatrix gives back the view alone.
double **submatrix(double **a, long oldrl, long oldrh, long oldcl, long oldch, long newrl,
                   long newcl);
void free_submatrix(double **view, long newrl);

// LU decomposition of a[1..n][1..n] with partial pivoting, in place; indx[1..n] gets the row
// exchanges and d their parity, 1 or -1. A row of zeros ends the program.
void ludcmp(double **a, int n, int *indx, double *d);
// Solves A x = b with what ludcmp made of A; b[1..n] becomes x.
void lubksb(double **a, int n, const int *indx, double *b);

// For matrices indexed from 0.
void matrixInv(double **out, const double *const *in, int n);
void matrixDet(double *det, const double *const *a, int n);

// a[1..m][1..n] = U diag(w) V^T in single precision: a becomes U; w[1..n] are not sorted.
void svdcmp(float **a, int m, int n, float *w, float **v);

// Mean and Gaussian curvature, the two principal curvatures, and how badly the surface fits.
struct KappaEstimate {
  float H, K, k1, k2, residual;
};

// Curvature at the first of n points from a quadric fitted to all of them. Coordinates are relative
// to that point; the next two points span the tangent plane.
KappaEstimate estimate_kappa(const Fvector3d *points, int n, Fvector3d reference);
// The same, but a surface through too few points, or through points on one line, counts as flat
// where the other ends the program.
KappaEstimate curvatureOrFlat(const Fvector3d *points, int n);

// One measure of curvature for each inner point of the surface P[row][column]: 0: -k1, 1: k2,
// 2: |k1 k2|, 3: k2 - k1; any other mode draws a grid. The neighbourhood grows until the residual
// reaches the limit.
void Fvector3dcurvature2d(int rows, int cols, const Fvector3d *const *P, float **out, int mode,
                          float limit);

}  // namespace cres
