#include "label-fusion/sparse_solvers.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "label-fusion/side_by_side.h"
#include "lib/numeric/wide_registers.h"

namespace {

using Vector = std::vector<double>;

double dot(const double *a, const double *b, int n) {
  return std::inner_product(a, a + n, b, 0.0);
}

Vector transposedProduct(const Dictionary &A, const Vector &y) {
  Vector result(A.count);
  for (int c = 0; c < A.count; c++) result[c] = dot(A[c], y.data(), A.length);
  return result;
}

// A'A
Dictionary gramMatrix(const Dictionary &A) {
  const int n = A.count;
  SideBySide<double> columns(A.length, n);
  for (int c = 0; c < n; c++) columns.set(c, A[c]);
  Dictionary G(n, n);
  Vector products(columns.roundedUp(n));
  for (int i = 0; i < n; i++) {
    sumProducts(columns, A[i], 0, i + 1, products.data());
    for (int j = 0; j <= i; j++) G[i][j] = G[j][i] = products[j];
  }
  return G;
}

// result = Ax. Fast because most coefficients are 0.
FOR_WIDE_REGISTERS void multiply(const Dictionary &A, const Vector &x, Vector &result) {
  std::fill(result.begin(), result.end(), 0);
  double *__restrict sums = result.data();
  for (int c = 0; c < A.count; c++) {
    if (x[c] == 0) continue;
    const double factor = x[c], *column = A[c];
    for (int i = 0; i < A.length; i++) sums[i] += column[i] * factor;
  }
}

// to + factor * (to - from)
void extrapolate(const Vector &from, const Vector &to, float factor, Vector &result) {
  for (size_t i = 0; i < to.size(); i++) result[i] = to[i] + factor * (to[i] - from[i]);
}

// 1/2 |Ax - y|^2 + 1/2 rho |x|^2 + lambda * sum(x)
float objective(const Dictionary &A, const Vector &x, const Vector &y, float rho, float lambda) {
  Vector rest(A.length);
  multiply(A, x, rest);
  for (int i = 0; i < A.length; i++) rest[i] -= y[i];
  float result =
      0.5 * dot(rest.data(), rest.data(), A.length) + 0.5 * rho * dot(x.data(), x.data(), A.count);
  for (double coefficient : x) result += lambda * coefficient;
  return result;
}

}  // namespace

// Works with G = A'A, because there are usually fewer coefficients than voxels in a patch, and
// because Gx is fast to compute if most of x is 0.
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
  const int n = A.count;
  const Vector Aty = transposedProduct(A, y);
  const double largest = *std::max_element(Aty.begin(), Aty.end());
  const float lambda = z * largest, rho = options.rsL2 * largest;
  x = options.initFromATy ? Aty : Vector(n);
  if (options.maxIter <= 0) return 0;
  // All coefficients are 0 here. The loop below would not make the largest one exactly 0, because
  // lambda is rounded.
  if (z == 1 && !options.initFromATy) return objective(A, x, y, rho, lambda);

  const Dictionary G = gramMatrix(A);
  Vector Gx(n), s(n), Gs(n), gradient(n);
  multiply(G, x, Gx);
  Vector previous = x, Gprevious = Gx;
  float L = 1 + rho, previousAlpha = 0, alpha = 1;
  bool stop = false;
  for (int iteration = 0; iteration < options.maxIter && !stop; iteration++) {
    const float beta = (previousAlpha - 1) / alpha;
    extrapolate(previous, x, beta, s);
    extrapolate(Gprevious, Gx, beta, Gs);
    for (int i = 0; i < n; i++) gradient[i] = Gs[i] - Aty[i] + rho * s[i];
    previous.swap(x);
    Gprevious.swap(Gx);

    // Reduce the step size 1 / L until it suits the curvature of the error.
    while (true) {
      const float shrinkage = lambda / L;
      for (int i = 0; i < n; i++) x[i] = std::max(s[i] - gradient[i] / L - shrinkage, 0.0);
      multiply(G, x, Gx);
      double r = 0, l = 0;
      for (int i = 0; i < n; i++) {
        r += (x[i] - s[i]) * (x[i] - s[i]);
        l += (x[i] - s[i]) * (Gx[i] - Gs[i]);
      }
      stop = r <= 1e-20 || !std::isfinite(r) || !std::isfinite(l);
      if (stop || l <= r * (L - rho)) break;
      L = std::max(2.0 * L, l / r + rho);
    }
    previousAlpha = alpha;
    alpha = (1 + std::sqrt(4.0 * alpha * alpha + 1)) / 2;
  }
  return objective(A, x, y, rho, lambda);
}

namespace {

// Minimises the objective of Solve() by changing one coefficient at a time. limit(gain, curvature)
// returns the new value of coefficient i. `gain` is how fast the objective falls as the coefficient
// rises from 0, and `curvature` is Q(i, i) for Q = A'A + B.
template <class Limit>
Vector descend(const Dictionary &A, const Vector &B, const Vector &b, const Q2L2L1Struct &options,
               Limit limit) {
  const int n = A.count;
  const Vector c = transposedProduct(A, b);
  Dictionary Q = gramMatrix(A);
  std::transform(Q.values.begin(), Q.values.end(), B.begin(), Q.values.begin(), std::plus<>());
  Vector x(n);
  std::vector<int> used;  // indices of the non-zero coefficients, ascending
  for (int sweep = 0; sweep < options.maxIter; sweep++)
    for (int i = 0; i < n; i++) {
      double sum = 0;
      for (int j : used)
        if (j != i) sum += Q[i][j] * x[j];
      const bool before = x[i] != 0;
      x[i] = limit(c[i] - (sum + 0.5 * options.lambda), Q[i][i]);
      if (before == (x[i] != 0)) continue;
      const auto place = std::lower_bound(used.begin(), used.end(), i);
      if (before)
        used.erase(place);
      else
        used.insert(place, i);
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
