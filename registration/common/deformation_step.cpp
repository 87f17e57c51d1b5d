/*
 * Turns a force into a bounded displacement, and draws a whole field towards an affine map. The
 * two jobs are independent. displacementByForce handles one vector and leaves storing it to the
 * caller, while pullTowardsAffineMap overwrites `field` in place and reads `startField`, which
 * must cover the same voxels.
 */
#include "registration/common/deformation_step.h"

Fvector3d scaledForce(const Fvector3d &force, float ratio) {
  const double scale = ratio + 1 + 1.0;
  return {float(force.x * scale / 2), float(force.y * scale / 2), float(force.z * scale / 2)};
}

Fvector3d MatchingRules::displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                             const Fvector3d &now, float ratio, int reach) const {
  // The way back from `now` to `start` is added to the force before scaling. A ratio of 0 leaves
  // the sum as it is, a ratio of 1 multiplies it by 1.5.
  const Fvector3d d = scaledForce(force + (start - now), ratio);
  const float length = Fvector3dmag(d), most = reach + 1;
  if (length <= most) return d;
  // Dividing by the excess keeps the direction: with reach 2, a length of 6 gives excess 2 and a
  // result of length 3.
  const float excess = length / most;
  return {d.x / excess, d.y / excess, d.z / excess};
}

void pullTowardsAffineMap(Volume<Fvector3d> &field, const Volume<Fvector3d> &startField,
                          const DenseMatrix &map, float share) {
  const DenseMatrix &m = map;
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d &start = startField[k][i][j];
        const double x = i + start.x, y = j + start.y, z = k + start.z;
        // The displacement that takes voxel (i, j, k) to where the map sends its start position.
        // Subtracting the voxel's own index turns the mapped position into a displacement.
        const float affine[] = {float(m[0][0] * x + m[0][1] * y + m[0][2] * z + m[0][3] - i),
                                float(m[1][0] * x + m[1][1] * y + m[1][2] * z + m[1][3] - j),
                                float(m[2][0] * x + m[2][1] * y + m[2][2] * z + m[2][3] - k)};
        Fvector3d &v = field[k][i][j];
        // A share of 0 yields the affine displacement itself, and 0.6 keeps half of the deviation
        // from it.
        v = {float(affine[0] + (v.x - affine[0]) * share / 1.2),
             float(affine[1] + (v.y - affine[1]) * share / 1.2),
             float(affine[2] + (v.z - affine[2]) * share / 1.2)};
        clampToVolume(v, i, j, k, field.rows(), field.columns(), field.slices());
      }
}
