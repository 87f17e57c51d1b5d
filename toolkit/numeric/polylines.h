// Resampling of polylines, normals of grid surfaces, spherical coordinates.
#pragma once

#include "lib/numeric/vector_geometry.h"

// Replace the first m points by m points evenly spaced along the polyline of the first n. The
// array holds the larger of the two numbers.
void Fvector2dredistribute1d(Fvector2d *points, int m, int n);
void Fvector3dredistribute1d(Fvector3d *points, int m, int n);
// Carries a vector and a value per point along; the vectors come out with unit length.
void Fvector3dinterpCurve1d(Fvector3d *points, Fvector3d *vectors, float *values, int m, int n);

// Unit normals of the inner points of the surface P[row][column]; the border of N is left alone.
void Fvector3dnorms2d(int rows, int cols, const Fvector3d *const *P, Fvector3d **N);

void cartesianToSpherical(Fsphere *out, const Fvector3d *in, int n);
