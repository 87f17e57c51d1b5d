#include "lib/volume/tensors.h"

#include <algorithm>
#include <functional>

#include "lib/numeric/matrix_numeric.h"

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
