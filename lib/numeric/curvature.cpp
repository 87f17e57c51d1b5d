#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/cres.h"
#include "lib/numeric/vector_geometry.h"

namespace cres {

namespace {

float dot(Fvector3d a, Fvector3d b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

Fvector3d normalized(Fvector3d v) {
  return dividedByLength(v, Fvector3dmag(v));
}

constexpr int terms = 6;  // number of coefficients of a quadric

}  // namespace

KappaEstimate fitQuadric(const Fvector3d *points, int n, bool mayBeFlat) {
  // Local axes: e1 and e2 in the tangent plane, e3 perpendicular to it.
  const Fvector3d e1 = normalized(points[1]);
  const float t = dot(e1, points[2]);
  const Fvector3d e2 = normalized(points[2] - e1 * t);
  const Fvector3d e3 = crossProduct(e1, e2);
  std::vector<Dvector3d> local;
  for (int i = 0; i < n; i++)
    local.push_back({dot(e1, points[i]), dot(e2, points[i]), dot(e3, points[i])});

  // Normal equations of z = a x^2 + b y^2 + c x y + d x + e y + f, indexed from 1.
  double normal[terms + 1][terms + 1] = {}, solution[terms + 1] = {};
  for (const auto &[x, y, z] : local) {
    const double term[terms] = {x * x, y * y, x * y, x, y, 1};
    for (int r = 0; r < terms; r++) {
      for (int s = 0; s < terms; s++)
        if (r != s || r > 1) normal[r + 1][s + 1] += term[r] * term[s];
      solution[r + 1] += term[r] * z;
    }
    // pow rounds a fourth power only once; repeated products would give different last digits.
    normal[1][1] += std::pow(x, 4);
    normal[2][2] += std::pow(y, 4);
  }
  if (mayBeFlat)
    for (int r = 1; r <= terms; r++)
      if (std::count(normal[r] + 1, normal[r] + terms + 1, 0) == terms) return {};
  double *rows[terms + 1], parity;
  for (int r = 0; r <= terms; r++) rows[r] = normal[r];
  int indx[terms + 1];
  ludcmp(rows, terms, indx, &parity);
  lubksb(rows, terms, indx, solution);
  const auto [unused, a, b, c, d, e, f] = solution;

  const double g = 1 + d * d + e * e;
  const double H = ((1 + d * d) * b + (1 + e * e) * a - c * d * e) / std::pow(g, 1.5);
  const double K = (4 * a * b - c * c) / (g * g);
  const double discriminant = H * H - K;
  if (discriminant < 0) puts("OOOOPS!!!");
  const double root = std::sqrt(std::max(discriminant, 0.0));
  double residual = 0;
  for (const auto &[x, y, z] : local) {
    const double error = z - a * (x * x) - b * (y * y) - c * x * y - d * x - e * y - f;
    residual += error * error;
  }
  return {float(H), float(K), float(H - root), float(H + root), float(residual)};
}

KappaEstimate curvatureOrFlat(const Fvector3d *points, int n) {
  return n < terms ? KappaEstimate{} : fitQuadric(points, n, true);
}

}  // namespace cres
