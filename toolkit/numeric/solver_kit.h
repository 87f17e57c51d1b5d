// Additions to lib/numeric/cres.h: vectors with a chosen index range, inverses, determinants, and
// the curvature of a surface given as a grid.
#pragma once

#include "lib/numeric/cres.h"

namespace cres {

// Zero-filled vectors and matrices with indices from nl to nh inclusive. Free them with the
// same bounds.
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

// Returns a view of the rows oldrl ... oldrh of a, with new indices: a[oldrl][oldcl] becomes
// view[newrl][newcl]. The view shares the elements of a, and free_submatrix does not free them.
double **submatrix(double **a, long oldrl, long oldrh, long oldcl, long oldch, long newrl,
                   long newcl);
void free_submatrix(double **view, long newrl);

// Inverse and determinant of a matrix indexed from 0.
void matrixInv(double **out, const double *const *in, int n);
void matrixDet(double *det, const double *const *a, int n);

// Curvature at the first of n points, from a quadric fitted to all of them. Coordinates are
// relative to the first point; the next two span the tangent plane. `reference` is not used.
KappaEstimate estimate_kappa(const Fvector3d *points, int n, Fvector3d reference);
// Computes a measure of curvature for each point of the surface P[row][column], except in the first
// 15 and the last 16 rows and columns. Mode 0 is -k1, 1 is k2, 2 is |k1 k2|, 3 is k2 - k1; any
// other mode draws a grid. The neighbourhood grows from 9 x 9 points until the residual of the fit
// reaches the limit, but at most to 31 x 31 points.
void Fvector3dcurvature2d(int rows, int cols, const Fvector3d *const *P, float **out, int mode,
                          float limit);

}  // namespace cres
