#pragma once

#include "toolkit/numeric/arrays.h"

// Takes the sizes in the order of the indices, V[a][b][c][d], unlike toolkit/numeric/arrays.h.
namespace outermostFirst {

inline double ****Dalloc4d(int a, int b, int c, int d) {
  return ::Dalloc4d(c, d, b, a);
}

}  // namespace outermostFirst
