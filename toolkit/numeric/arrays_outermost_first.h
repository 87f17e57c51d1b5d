#pragma once

#include "toolkit/numeric/arrays.h"

// V[a][b][c][d]: sizes in the order of the indices, which toolkit/numeric/arrays.h has otherwise.
namespace outermostFirst {

inline double ****Dalloc4d(int a, int b, int c, int d) {
  return ::Dalloc4d(c, d, b, a);
}

}  // namespace outermostFirst
