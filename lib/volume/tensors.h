// Arithmetic on diffusion tensors, by component and in single precision.
#pragma once

#include <string>

#include "lib/volume/volume.h"

inline DTItensor operator+(const DTItensor &a, const DTItensor &b) {
  return {a.Dxx + b.Dxx, a.Dyy + b.Dyy, a.Dzz + b.Dzz, a.Dxy + b.Dxy, a.Dxz + b.Dxz, a.Dyz + b.Dyz};
}
inline DTItensor operator-(const DTItensor &a, const DTItensor &b) {
  return {a.Dxx - b.Dxx, a.Dyy - b.Dyy, a.Dzz - b.Dzz, a.Dxy - b.Dxy, a.Dxz - b.Dxz, a.Dyz - b.Dyz};
}
inline DTItensor operator*(float s, const DTItensor &a) {
  return {s * a.Dxx, s * a.Dyy, s * a.Dzz, s * a.Dxy, s * a.Dxz, s * a.Dyz};
}
inline DTItensor operator/(const DTItensor &a, float s) {
  return {a.Dxx / s, a.Dyy / s, a.Dzz / s, a.Dxy / s, a.Dxz / s, a.Dyz / s};
}

// Whether a voxel has no tensor, like most of the background.
inline bool isZero(const DTItensor &a) {
  return a.Dxx == 0 && a.Dyy == 0 && a.Dzz == 0 && a.Dxy == 0 && a.Dxz == 0 && a.Dyz == 0;
}

// Ends the program if a tensor contains NaN or an infinite number. Warns if the file contains
// the values in another order. The messages name the file.
void checkTensors(const std::string &path, const Volume<DTItensor> &tensors);

// Returns the absolute values of the eigenvalues, in descending order.
Fvector3d eigenvalues(const DTItensor &tensor);
