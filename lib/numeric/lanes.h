// A displacement in one vector register, for the hot loops: its three components are added and
// multiplied together, each with the same result as alone. The fourth lane is not used.
#pragma once

#include "lib/numeric/vectors.h"

typedef float Lanes __attribute__((vector_size(16)));

inline Lanes toLanes(const Fvector3d &v) {
  return Lanes{v.x, v.y, v.z, 0};
}
inline Fvector3d toVector(Lanes v) {
  return {v[0], v[1], v[2]};
}
