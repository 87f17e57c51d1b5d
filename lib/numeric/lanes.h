// A displacement in one SIMD register, for hot loops. All three components are added or multiplied
// at once, with the same results as one by one. The fourth lane is not used.
#pragma once

#include "lib/numeric/vectors.h"

typedef float Lanes __attribute__((vector_size(16)));

inline Lanes toLanes(const Fvector3d &v) {
  return Lanes{v.x, v.y, v.z, 0};
}
inline Fvector3d toVector(Lanes v) {
  return {v[0], v[1], v[2]};
}
