// Values as grey levels for a display: from 1 for the smallest to 0 for the largest. The values
// come out less their minimum.
#pragma once

void scaleColor1d(float *out, float *values, int n);
void scaleColor2d(float **out, float **values, int rows, int columns);
