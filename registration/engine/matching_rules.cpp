/*
 * Finds what remains of a force after a step and scales it by (ratio + 2) / 2, 1.25 halfway.
 */
#include "registration/engine/matching_rules.h"

Fvector3d scaledForce(const Fvector3d &force, float ratio) {
  const double scale = ratio + 1 + 1.0;
  return {float(force.x * scale / 2), float(force.y * scale / 2), float(force.z * scale / 2)};
}

Fvector3d restOfForce(const Fvector3d &force, const Fvector3d &start, const Fvector3d &now) {
  return force + (start - now);
}
