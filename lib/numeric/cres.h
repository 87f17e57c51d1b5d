// Computes the curvature of sampled surfaces ("cres": curvature and residual). Also contains small
// routines for linear algebra, whose matrices and vectors are indexed from 1.
#pragma once

#include "lib/numeric/vectors.h"

namespace cres {

// Prints the message between two fixed lines to standard output and ends the program with status 1.
[[noreturn]] void nrerror(const char *message);

// LU decomposition of a[1..n][1..n] with partial pivoting, in place. indx[1..n] receives the row
// exchanges, and d their parity, 1 or -1. A row of zeros ends the program.
void ludcmp(double **a, int n, int *indx, double *d);
// Solves A x = b, where `a` and `indx` are the results of ludcmp for A. b[1..n] is replaced by x.
void lubksb(double **a, int n, const int *indx, double *b);

// Singular value decomposition a[1..m][1..n] = U diag(w) V^T. a is replaced by U; w[1..n] is not
// sorted. If m < n, the program ends.
void svdcmp(float **a, int m, int n, float *w, float **v);

// Mean curvature H, Gaussian curvature K, the two principal curvatures, and the sum of squared
// errors of the fitted surface.
struct KappaEstimate {
  float H, K, k1, k2, residual;
};

// Computes the curvature at the first of n points from a quadric fitted to all of them. All
// coordinates must be relative to the first point, which defines the tangent plane together with
// the next two. If these three points are collinear, the program ends or, with `mayBeFlat`, the
// curvature is 0.
KappaEstimate fitQuadric(const Fvector3d *points, int n, bool mayBeFlat);
// The same with `mayBeFlat` set. The curvature is also 0 if there are fewer than six points.
KappaEstimate curvatureOrFlat(const Fvector3d *points, int n);

}  // namespace cres
