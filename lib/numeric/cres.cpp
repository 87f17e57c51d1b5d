#include "lib/numeric/cres.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/numeric/range_vector.h"
#include "lib/numeric/singular_values.h"

namespace cres {

void nrerror(const char *message) {
  printf("Numerical Recipes run-time error...\n%s\n...now exiting to system...\n", message);
  exit(1);
}

double *vector(long nl, long nh) {
  return makeRangeVector<double>(nl, nh, nrerror, "allocation failure in vector()");
}
double *dvector(long nl, long nh) {
  return makeRangeVector<double>(nl, nh, nrerror, "allocation failure in dvector()");
}
int *ivector(long nl, long nh) {
  return makeRangeVector<int>(nl, nh, nrerror, "allocation failure in ivector()");
}
double **matrix(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<double>(nrl, nrh, ncl, nch, nrerror, "allocation failure 1 in matrix()",
                                 "allocation failure 2 in matrix()");
}
double **dmatrix(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<double>(nrl, nrh, ncl, nch, nrerror, "allocation failure 1 in dmatrix()",
                                 "allocation failure 2 in dmatrix()");
}
int **imatrix(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<int>(nrl, nrh, ncl, nch, nrerror, "allocation failure 1 in imatrix()",
                              "allocation failure 2 in imatrix()");
}

void free_vector(double *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_dvector(double *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_ivector(int *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_matrix(double **m, long nrl, long nrh, long ncl, long) {
  freeRangeMatrix(m, nrl, nrh, ncl);
}
void free_dmatrix(double **m, long nrl, long nrh, long ncl, long) {
  freeRangeMatrix(m, nrl, nrh, ncl);
}
void free_imatrix(int **m, long nrl, long nrh, long ncl, long) {
  freeRangeMatrix(m, nrl, nrh, ncl);
}

double **submatrix(double **a, long oldrl, long oldrh, long oldcl, long, long newrl, long newcl) {
  double **view = makeRangeVector<double *>(newrl, newrl + oldrh - oldrl, nrerror,
                                            "allocation failure in submatrix()");
  for (long row = oldrl; row <= oldrh; row++) view[newrl + row - oldrl] = a[row] + oldcl - newcl;
  return view;
}
void free_submatrix(double **view, long newrl) {
  freeRangeVector(view, newrl);
}

void ludcmp(double **a, int n, int *indx, double *d) {
  std::vector<double> scale(n + 1);  // what makes a row's largest element 1
  for (int i = 1; i <= n; i++) {
    double largest = 0;
    for (int j = 1; j <= n; j++) largest = std::max(largest, std::fabs(a[i][j]));
    if (largest == 0) nrerror("Singular matrix in routine LUDCMP");
    scale[i] = 1 / largest;
  }
  *d = 1;
  for (int j = 1; j <= n; j++) {
    double largest = 0;
    int pivot = j;
    for (int i = 1; i <= n; i++) {
      for (int k = 1; k < std::min(i, j); k++) a[i][j] -= a[i][k] * a[k][j];
      const double weight = scale[i] * std::fabs(a[i][j]);
      if (i >= j && weight >= largest) {
        largest = weight;
        pivot = i;
      }
    }
    if (pivot != j) {
      std::swap_ranges(a[pivot] + 1, a[pivot] + n + 1, a[j] + 1);
      *d = -*d;
      scale[pivot] = scale[j];
    }
    indx[j] = pivot;
    if (a[j][j] == 0) a[j][j] = 1e-20;
    const double inverse = 1 / a[j][j];
    for (int i = j + 1; i <= n; i++) a[i][j] *= inverse;
  }
}

void lubksb(double **a, int n, const int *indx, double *b) {
  int first = 0;  // elements of b before the first that is not 0 need no work
  for (int i = 1; i <= n; i++) {
    double sum = b[indx[i]];
    b[indx[i]] = b[i];
    if (first)
      for (int j = first; j < i; j++) sum -= a[i][j] * b[j];
    else if (sum != 0)
      first = i;
    b[i] = sum;
  }
  for (int i = n; i >= 1; i--) {
    for (int j = i + 1; j <= n; j++) b[i] -= a[i][j] * b[j];
    b[i] /= a[i][i];
  }
}

namespace {

// The LU decomposition of a matrix indexed from 0.
struct Decomposed {
  Decomposed(const double *const *in, int n) : copy(n + 1, n + 1), indx(n + 1) {
    for (int i = 0; i < n; i++) std::copy_n(in[i], n, copy.data[i + 1] + 1);
    ludcmp(copy.data, n, indx.data(), &parity);
  }

  DenseMatrix copy;
  std::vector<int> indx;
  double parity;
};

}  // namespace

void matrixInv(double **out, const double *const *in, int n) {
  Decomposed lu(in, n);
  std::vector<double> column(n + 1);
  for (int c = 0; c < n; c++) {
    std::fill(column.begin(), column.end(), 0);
    column[c + 1] = 1;
    lubksb(lu.copy.data, n, lu.indx.data(), column.data());
    for (int r = 0; r < n; r++) out[r][c] = column[r + 1];
  }
}

void matrixDet(double *det, const double *const *a, int n) {
  const Decomposed lu(a, n);
  *det = lu.parity;
  for (int i = 1; i <= n; i++) *det *= lu.copy.data[i][i];
}

void svdcmp(float **a, int m, int n, float *w, float **v) {
  if (m < n) nrerror("SVDCMP: You must augment A with extra zero rows");
  if (!decomposeSingularValues<double>(a, m, n, w, v))
    nrerror("No convergence in 30 SVDCMP iterations");
}

}  // namespace cres
