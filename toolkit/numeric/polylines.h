// Resampling of polylines, normals of grid surfaces, spherical coordinates.
#pragma once

#include "lib/numeric/vector_geometry.h"

// Replace the n points of a polyline with m points spaced evenly along it. The array must have room
// for the larger number.
void Fvector2dredistribute1d(Fvector2d *points, int m, int n);
void Fvector3dredistribute1d(Fvector3d *points, int m, int n);
// Also interpolates a vector and a value per point. The vectors are scaled to length 1.
void Fvector3dinterpCurve1d(Fvector3d *points, Fvector3d *vectors, float *values, int m, int n);

// Unit normals of the inner points of the surface P[row][column]; the border of N is not changed.
void Fvector3dnorms2d(int rows, int cols, const Fvector3d *const *P, Fvector3d **N);

void cartesianToSpherical(Fsphere *out, const Fvector3d *in, int n);
