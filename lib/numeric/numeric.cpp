#include <algorithm>
#include <cmath>
#include <numeric>

#include "lib/numeric/matrix_numeric.h"
#include "lib/numeric/normal_deviates.h"
#include "lib/numeric/range_vector.h"
#include "lib/program/fail.h"

void nrerrorKOLT(const char *message) {
  fail("Numerical Recipes run-time error...\n%s\n...now exiting to system...", message);
}

float *vectorKOLT(long nl, long nh) {
  return makeRangeVector<float>(nl, nh, nrerrorKOLT, "allocation failure in vectorKOLT()");
}
double *dvectorKOLT(long nl, long nh) {
  return makeRangeVector<double>(nl, nh, nrerrorKOLT, "allocation failure in dvectorKOLT()");
}
// This one has a spare element in front, v[nl - 1].
int *ivectorKOLT(long nl, long nh) {
  return makeRangeVector<int>(nl - 1, nh, nrerrorKOLT, "allocation failure in ivector()");
}
float **matrixKOLT(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<float>(nrl, nrh, ncl, nch, nrerrorKOLT, "allocation failure 1 in matrix()",
                                "allocation failure 2 in matrix()");
}
double **dmatrixKOLT(long nrl, long nrh, long ncl, long nch) {
  return makeRangeMatrix<double>(nrl, nrh, ncl, nch, nrerrorKOLT,
                                 "allocation failure 1 in dmatrix()",
                                 "allocation failure 2 in dmatrix()");
}

void free_vectorKOLT(float *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_dvectorKOLT(double *v, long nl, long) {
  freeRangeVector(v, nl);
}
void free_ivectorKOLT(int *v, long nl, long) {
  freeRangeVector(v, nl - 1);
}
void free_matrixKOLT(float **m, long nrl, long nrh, long ncl, long) {
  freeRangeMatrix(m, nrl, nrh, ncl);
}
void free_dmatrixKOLT(double **m, long nrl, long nrh, long ncl, long) {
  freeRangeMatrix(m, nrl, nrh, ncl);
}

void sort(double *s, int *k, const double *a, int n) {
  std::iota(k, k + n, 0);
  std::stable_sort(k, k + n, [=](int i, int j) { return a[i] < a[j]; });
  for (int i = 0; i < n; i++) s[i] = a[k[i]];
}

void minimun(double *smallest, int *position, const double *a, int n) {
  const double *found = std::min_element(a, a + n);
  *smallest = *found;
  *position = int(found - a);
}

double log2KOLT(double x) {
  return std::log10(x) / std::log10(2.0);
}

namespace {

// The multiplicative generator of Park and Miller, a product modulo 2^31 - 1 without overflow.
long nextSeed(long seed) {
  const long k = seed / 127773;
  const long next = 16807 * (seed - k * 127773) - 2836 * k;
  return next < 0 ? next + 2147483647 : next;
}

}  // namespace

float ran1(long *seed) {
  // The deviates are shuffled: each call hands out a stored one and stores the next.
  constexpr int tableSize = 32;
  static long iv[tableSize], iy = 0;
  if (*seed <= 0 || iy == 0) {
    *seed = std::max(-*seed, 1L);
    for (int j = tableSize + 7; j >= 0; j--) {
      *seed = nextSeed(*seed);
      if (j < tableSize) iv[j] = *seed;
    }
    iy = iv[0];
  }
  *seed = nextSeed(*seed);
  long &stored = iv[iy / 67108864];
  iy = stored;
  stored = *seed;
  const float deviate = float(iy * (1 / 2147483647.0));
  constexpr double largest = 1 - 1.2e-7;
  return deviate > largest ? float(largest) : deviate;
}

float gasdev(long *seed) {
  static NormalDeviates deviates;
  return deviates.next([=] { return ran1(seed); });
}
