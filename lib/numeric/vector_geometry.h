// Lengths of vectors, resampling of polylines, normals of grid surfaces.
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

// A vector over its length. A vector without one stays 0.
template <class Real>
Fvector3d dividedByLength(Fvector3d v, Real length) {
  if (length == 0) return {0, 0, 0};
  return {float(v.x / length), float(v.y / length), float(v.z / length)};
}

// Replace the first m points by m points evenly spaced along the polyline of the first n. The
// array holds the larger of the two numbers.
void Fvector2dredistribute1d(Fvector2d *points, int m, int n);
void Fvector3dredistribute1d(Fvector3d *points, int m, int n);
// Carries a vector and a value per point along; the vectors come out with unit length.
void Fvector3dinterpCurve1d(Fvector3d *points, Fvector3d *vectors, float *values, int m, int n);

// Unit normals of the inner points of the surface P[row][column]; the border of N is left alone.
void Fvector3dnorms2d(int rows, int cols, const Fvector3d *const *P, Fvector3d **N);

void cartesianToSpherical(Fsphere *out, const Fvector3d *in, int n);
