#include "label-fusion/sparse_solvers.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using Vector = std::vector<double>;

double dot(const Vector &a, const Vector &b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// Ax. Most coefficients are 0.
void multiply(const Dictionary &A, const Vector &x, Vector &result) {
  std::fill(result.begin(), result.end(), 0);
  for (int c = 0; c < A.count; c++)
    if (x[c] != 0)
      for (int i = 0; i < A.length; i++) result[i] += A[c][i] * x[c];
}

Dictionary transposed(const Dictionary &A) {
  Dictionary result(A.count, A.length);
  for (int c = 0; c < A.count; c++)
    for (int i = 0; i < A.length; i++) result[i][c] = A[c][i];
  return result;
}

// to + factor * (to - from)
void extrapolate(const Vector &from, const Vector &to, float factor, Vector &result) {
  for (size_t i = 0; i < to.size(); i++) result[i] = to[i] + factor * (to[i] - from[i]);
}

double squaredDistance(const Vector &a, const Vector &b) {
  double sum = 0;
  for (size_t i = 0; i < a.size(); i++) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return sum;
}

}  // namespace

float L1L2Solver(const Dictionary &A, const Vector &y, Vector &x, float z, const EPStruct &options,
                 std::string &log) {
  if (options.rsL2 < 0) {
    log += "\n opt.rsL2 should be nonnegative.\n";
    return 0;
  }
  if (z < 0 || z > 1) {
    log += "z should be in [0 1]\n";
    return 0;
  }
  const Dictionary At = transposed(A);
  Vector Aty(A.count);
  multiply(At, y, Aty);
  const double largest = *std::max_element(Aty.begin(), Aty.end());
  const float lambda = z * largest, rho = options.rsL2 * largest;
  x = options.initFromATy ? Aty : Vector(A.count);
  if (options.maxIter <= 0) return 0;

  Vector Ax(A.length);
  multiply(A, x, Ax);
  Vector previous = x, Aprevious = Ax, s(A.count), As(A.length), gradient(A.count);
  float L = 1 + rho, previousAlpha = 0, alpha = 1;
  bool stop = false;
  for (int iteration = 0; iteration < options.maxIter && !stop; iteration++) {
    const float beta = (previousAlpha - 1) / alpha;
    extrapolate(previous, x, beta, s);
    extrapolate(Aprevious, Ax, beta, As);
    multiply(At, As, gradient);
    for (int c = 0; c < A.count; c++) gradient[c] += rho * s[c] - Aty[c];
    previous.swap(x);
    Aprevious.swap(Ax);

    // The step 1 / L shrinks until it is short enough for the error's curvature.
    while (true) {
      const float shrinkage = lambda / L;
      for (int c = 0; c < A.count; c++) x[c] = std::max(s[c] - gradient[c] / L - shrinkage, 0.0);
      multiply(A, x, Ax);
      const double r = squaredDistance(x, s), l = squaredDistance(Ax, As);
      stop = r <= 1e-20 || !std::isfinite(r) || !std::isfinite(l);
      if (stop || l <= r * (L - rho)) break;
      L = std::max(2.0 * L, l / r + rho);
    }
    previousAlpha = alpha;
    alpha = (1 + std::sqrt(4.0 * alpha * alpha + 1)) / 2;
  }
  float objective = 0.5 * squaredDistance(Ax, y) + 0.5 * rho * dot(x, x);
  for (double coefficient : x) objective += lambda * coefficient;
  return objective;
}

namespace {

// `limit` is what a coefficient becomes, given the gain E(i) and Q(i, i).
template <class Limit>
Vector descend(const Dictionary &A, const Vector &B, const Vector &b, const Q2L2L1Struct &options,
               Limit limit) {
  const int n = A.count;
  Vector Q = B, c(n), x(n);
  for (int i = 0; i < n; i++) {
    c[i] = std::inner_product(b.begin(), b.end(), A[i], 0.0);
    for (int j = 0; j <= i; j++) {
      const double product = std::inner_product(A[i], A[i] + A.length, A[j], 0.0);
      Q[i * n + j] += product;
      if (j < i) Q[j * n + i] += product;
    }
  }
  for (int sweep = 0; sweep < options.maxIter; sweep++)
    for (int i = 0; i < n; i++) {
      const double *row = &Q[i * n];
      double sum = 0;
      for (int j = 0; j < n; j++)
        if (j != i && x[j] != 0) sum += row[j] * x[j];
      x[i] = limit(c[i] - (sum + 0.5 * options.lambda), row[i]);
    }
  return x;
}

}  // namespace

std::vector<double> Solve(const Dictionary &A, const Vector &B, const Vector &b,
                          const Q2L2L1Struct &options) {
  return descend(A, B, b, options, [](double gain, double curvature) {
    if (curvature == 0) return gain > 0 ? 1.0 : 0.0;
    return std::max(gain / curvature, 0.0);
  });
}

std::vector<double> Solve_NoPositiveConstraint(const Dictionary &A, const Vector &B,
                                               const Vector &b, const Q2L2L1Struct &options) {
  return descend(A, B, b, options, [](double gain, double curvature) {
    return curvature == 0 ? gain : gain / curvature;
  });
}
