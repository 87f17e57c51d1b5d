/*
 * Solves linear systems by LU decomposition and wraps the singular value decomposition. ludcmp
 * overwrites the matrix with both factors and records its row exchanges; lubksb needs both results
 * and can be called repeatedly for different right-hand sides. Errors go through nrerror, which
 * does not return.
 */
#include "lib/numeric/cres.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/singular_values.h"

namespace cres {

void nrerror(const char *message) {
  printf("Numerical Recipes run-time error...\n%s\n...now exiting to system...\n", message);
  exit(1);
}

void ludcmp(double **a, int n, int *indx, double *d) {
  std::vector<double> scale(n + 1);  // factors that scale each row's largest element to 1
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
      // On and above the diagonal this yields the upper factor; below it, the lower factor before
      // division by the pivot.
      for (int k = 1; k < std::min(i, j); k++) a[i][j] -= a[i][k] * a[k][j];
      const double weight = scale[i] * std::fabs(a[i][j]);
      if (i >= j && weight >= largest) {
        largest = weight;
        pivot = i;
      }
    }
    // For rows (0, 2) and (1, 3), column 1 takes row 2 as pivot, so indx[1] is 2 and d becomes -1.
    if (pivot != j) {
      std::swap_ranges(a[pivot] + 1, a[pivot] + n + 1, a[j] + 1);
      *d = -*d;
      scale[pivot] = scale[j];
    }
    indx[j] = pivot;
    // Keeps the division below finite when the pivot is exactly 0.
    if (a[j][j] == 0) a[j][j] = 1e-20;
    const double inverse = 1 / a[j][j];
    for (int i = j + 1; i <= n; i++) a[i][j] *= inverse;
  }
}

void lubksb(double **a, int n, const int *indx, double *b) {
  int first = 0;  // first element of b that is not 0; those before it can be skipped
  for (int i = 1; i <= n; i++) {
    // Replays the row exchanges during forward substitution. The lower factor's diagonal is 1 and
    // not stored, so nothing is divided here.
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

void svdcmp(float **a, int m, int n, float *w, float **v) {
  if (m < n) nrerror("SVDCMP: You must augment A with extra zero rows");
  if (!decomposeSingularValues<double>(a, m, n, w, v))
    nrerror("No convergence in 30 SVDCMP iterations");
}

}  // namespace cres
