// Convert values to grey levels for display: 1 for the smallest, 0 for the largest (or for the
// value 0, if all values are negative). The minimum is also subtracted from `values`.
#pragma once

void scaleColor1d(float *out, float *values, int n);
void scaleColor2d(float **out, float **values, int rows, int columns);
