// Interpolation by rational functions, and a function that prints a vector.
#pragma once

#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/matrix_numeric.h"

// Interpolates the points (xa[1], ya[1]) ... (xa[n], ya[n]) at x by a diagonal rational function.
// dy is the last correction, an estimate of the error. A pole at x ends the program.
inline void ratint(const float *xa, const float *ya, int n, float x, float *y, float *dy) {
  constexpr float tiny = 1e-25f;  // avoids 0 / 0
  std::vector<float> c(ya, ya + n + 1), d(n + 1);
  int nearest = 1;
  for (int i = 1; i <= n; i++) {
    if (xa[i] == x) {
      *y = ya[i];
      *dy = 0;
      return;
    }
    if (std::fabs(x - xa[i]) < std::fabs(x - xa[nearest])) nearest = i;
    d[i] = ya[i] + tiny;
  }
  *y = ya[nearest--];
  for (int m = 1; m < n; m++) {
    for (int i = 1; i <= n - m; i++) {
      const float t = (xa[i] - x) * d[i] / (xa[i + m] - x);
      if (t == c[i + 1]) nrerrorKOLT("Error in routine RATINT");
      const float step = (c[i + 1] - d[i]) / (t - c[i + 1]);
      d[i] = c[i + 1] * step;
      c[i] = t * step;
    }
    *dy = 2 * nearest < n - m ? c[nearest + 1] : d[nearest--];
    *y += *dy;
  }
}

inline void PrintVector(const float *values, int n) {
  for (int i = 0; i < n; i++) printf("%f \n", values[i]);
  puts("");
}
