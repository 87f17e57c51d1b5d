#pragma once

#include "toolkit/numeric/arrays.h"

// Like the function in toolkit/numeric/arrays.h, but the sizes are given in the same order as the
// indices, V[a][b][c][d].
namespace outermostFirst {

inline double ****Dalloc4d(int a, int b, int c, int d) {
  return ::Dalloc4d(c, d, b, a);
}

}  // namespace outermostFirst
