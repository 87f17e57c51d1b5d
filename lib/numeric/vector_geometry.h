// Lengths and products of vectors.
#pragma once

#include <cmath>

#include "lib/numeric/vectors.h"

inline double Fvector2dmag(Fvector2d v) {
  return std::sqrt(double(v.x * v.x + v.y * v.y));
}
inline double Fvector3dmag(Fvector3d v) {
  return std::sqrt(double(v.x * v.x + v.y * v.y + v.z * v.z));
}

inline Fvector3d crossProduct(const Fvector3d &u, const Fvector3d &v) {
  return {u.y * v.z - u.z * v.y, u.z * v.x - u.x * v.z, u.x * v.y - u.y * v.x};
}

// Divides a vector by the given length; a negative one also reverses the vector. Returns (0, 0, 0)
// if the length is 0.
template <class Real>
Fvector3d dividedByLength(Fvector3d v, Real length) {
  if (length == 0) return {0, 0, 0};
  return {float(v.x / length), float(v.y / length), float(v.z / length)};
}
