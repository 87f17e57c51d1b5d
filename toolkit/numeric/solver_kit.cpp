/*
 * Provides index-range arrays that report errors through nrerror, solves for inverses and
 * determinants, and measures surface curvature. matrixInv and matrixDet both start from a
 * Decomposed, which copies the input from 0-based to 1-based indices, so the factorisation does
 * not alter the caller's matrix. Fvector3dcurvature2d collects the neighbours of each grid point,
 * passes them to estimate_kappa, and lets measure reduce the fit to one number.
 */
#include "toolkit/numeric/solver_kit.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "toolkit/numeric/range_vector.h"

namespace cres {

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
  // The lower bound alone locates the start of the block; the upper one only mirrors the
  // allocator's parameters.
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
  // Moves each row pointer so that column newcl lands on oldcl. With oldrl = 2, oldcl = 3 and both
  // new bounds 1, view[1] is a[2] + 2, so view[1][1] is a[2][3]. The view must not be used after a
  // is freed.
  for (long row = oldrl; row <= oldrh; row++) view[newrl + row - oldrl] = a[row] + oldcl - newcl;
  return view;
}
void free_submatrix(double **view, long newrl) {
  freeRangeVector(view, newrl);
}

namespace {

// The LU decomposition of a matrix indexed from 0.
struct Decomposed {
  // The extra row and column leave index 0 unused, as ludcmp counts from 1.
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
  // Column c of the inverse is the solution for the unit vector c. lubksb replaces the right-hand
  // side with the solution, so the vector is set up anew each time.
  for (int c = 0; c < n; c++) {
    std::fill(column.begin(), column.end(), 0);
    column[c + 1] = 1;
    lubksb(lu.copy.data, n, lu.indx.data(), column.data());
    // The input was copied before this first write, so out may be the same matrix as in.
    for (int r = 0; r < n; r++) out[r][c] = column[r + 1];
  }
}

void matrixDet(double *det, const double *const *a, int n) {
  const Decomposed lu(a, n);
  *det = lu.parity;
  // The determinant is the product of the diagonal of the factors, with parity supplying the sign
  // for row exchanges.
  for (int i = 1; i <= n; i++) *det *= lu.copy.data[i][i];
}

KappaEstimate estimate_kappa(const Fvector3d *points, int n, Fvector3d) {
  return fitQuadric(points, n, false);
}

namespace {

float measure(const KappaEstimate &kappa, int mode) {
  // For k1 = -2 and k2 = 3 the modes 0 to 3 give 2, 3, 6 and 5. The caller has already dealt with
  // modes outside this range.
  switch (mode) {
    case 0:
      return -kappa.k1;
    case 1:
      return kappa.k2;
    case 2:
      return std::fabs(kappa.k1 * kappa.k2);
    default:
      return kappa.k2 - kappa.k1;
  }
}

}  // namespace

void Fvector3dcurvature2d(int rows, int cols, const Fvector3d *const *P, float **out, int mode,
                          float limit) {
  if (mode < 0 || mode > 3) {
    // Marks every fifth row and every tenth column with 1; the other elements of out keep their
    // values.
    for (int i = 0; i < rows; i++)
      for (int j = 0; j < cols; j++)
        if (i % 5 == 0 || j % 10 == 0) out[i][j] = 1;
    return;
  }
  constexpr int smallest = 4, largest = 15;
  std::vector<Fvector3d> points;
  // Keeps the largest neighbourhood inside the grid. With fewer than 32 rows or columns no point
  // qualifies, and out is not written.
  for (int i = largest; i < rows - largest - 1; i++)
    for (int j = largest; j < cols - largest - 1; j++) {
      float residual = 0;
      // The residual starts at 0, so a positive limit guarantees at least one fit. Each pass
      // overwrites the result, and the widest neighbourhood tried is the one that counts.
      for (int reach = smallest; reach <= largest && residual < limit; reach++) {
        const auto relative = [&](int row, int col) { return P[row][col] - P[i][j]; };
        // These three must come first and in this order, because estimate_kappa takes its origin
        // and tangent plane from them.
        points = {{0, 0, 0}, relative(i, j + 1), relative(i + 1, j)};
        for (int row = i - reach; row <= i + reach; row++)
          for (int col = j - reach; col <= j + reach; col++) {
            // Skips the three points already at the front, so that none is counted twice: reach 4
            // gives 3 + 78 = 81 points.
            const bool inFront =
                (row == i && (col == j || col == j + 1)) || (row == i + 1 && col == j);
            if (!inFront) points.push_back(relative(row, col));
          }
        const KappaEstimate kappa = estimate_kappa(points.data(), int(points.size()), P[i][j]);
        residual = kappa.residual;
        out[i][j] = measure(kappa, mode);
      }
    }
}

}  // namespace cres
