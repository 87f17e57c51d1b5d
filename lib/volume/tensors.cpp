#include "lib/volume/tensors.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "lib/numeric/matrix_numeric.h"
#include "lib/program/fail.h"

void checkTensors(const std::string &path, const Volume<DTItensor> &tensors) {
  // A single tensor can be impossible, especially in noise. The mean of all tensors can't.
  double xx = 0, yy = 0, zz = 0, xy = 0, xz = 0, yz = 0;
  float largest = 0;  // above 10^6 if numbers of 64 bits are read as floats
  for (const DTItensor &t : tensors) {
    if (!std::isfinite(t.Dxx + t.Dyy + t.Dzz + t.Dxy + t.Dxz + t.Dyz))
      fail(
          "%s: a tensor contains NaN or an infinite number. Set such tensors to 0, and store "
          "32-bit floats",
          path.c_str());
    xx += t.Dxx;
    yy += t.Dyy;
    zz += t.Dzz;
    xy += t.Dxy;
    xz += t.Dxz;
    yz += t.Dyz;
    largest = std::max({largest, std::abs(t.Dxx), std::abs(t.Dyy), std::abs(t.Dzz)});
  }
  const auto isImpossible = [](double ab, double aa, double bb) {
    return aa < 0 || ab * ab > 1.01 * aa * bb;
  };
  if (isImpossible(xy, xx, yy) || isImpossible(xz, xx, zz) || isImpossible(yz, yy, zz) ||
      largest > 1e6)
    warn("%s: the tensors are impossible. Each must be six 32-bit floats: xx, yy, zz, xy, xz, yz",
         path.c_str());
}

Fvector3d eigenvalues(const DTItensor &t) {
  // The indices of svdcmpKOLT start at 1. The singular values of a symmetric matrix are the
  // absolute values of its eigenvalues.
  float a[4][4] = {
      {}, {0, t.Dxx, t.Dxy, t.Dxz}, {0, t.Dxy, t.Dyy, t.Dyz}, {0, t.Dxz, t.Dyz, t.Dzz}};
  float v[4][4], values[4];
  float *rowsOfA[] = {a[0], a[1], a[2], a[3]}, *rowsOfV[] = {v[0], v[1], v[2], v[3]};
  svdcmpKOLT(rowsOfA, 3, 3, values, rowsOfV);
  std::sort(values + 1, values + 4, std::greater<float>());
  return {values[1], values[2], values[3]};
}
