// The curvature of sampled surfaces, and the small solvers in double precision beneath it ("cres":
// curvature and residual).
//
// The kit's matrices and vectors are indexed from 1 unless said otherwise.
#pragma once

#include "lib/numeric/vectors.h"

namespace cres {

// Three lines on standard output, the message in the middle, and status 1.
[[noreturn]] void nrerror(const char *message);

// LU decomposition of a[1..n][1..n] with partial pivoting, in place; indx[1..n] gets the row
// exchanges and d their parity, 1 or -1. A row of zeros ends the program.
void ludcmp(double **a, int n, int *indx, double *d);
// Solves A x = b with what ludcmp made of A; b[1..n] becomes x.
void lubksb(double **a, int n, const int *indx, double *b);

// a[1..m][1..n] = U diag(w) V^T in single precision: a becomes U; w[1..n] are not sorted.
void svdcmp(float **a, int m, int n, float *w, float **v);

// Mean and Gaussian curvature, the two principal curvatures, and how badly the surface fits.
struct KappaEstimate {
  float H, K, k1, k2, residual;
};

// Curvature at the first of n points from a quadric fitted to all of them. Coordinates are relative
// to that point; the next two points span the tangent plane. Of points that lie on one line the
// program ends, or with `mayBeFlat` they count as flat.
KappaEstimate fitQuadric(const Fvector3d *points, int n, bool mayBeFlat);
// The same, but a surface through too few points counts as flat, too.
KappaEstimate curvatureOrFlat(const Fvector3d *points, int n);

}  // namespace cres
