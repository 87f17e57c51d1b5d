#include "registration/engine/deformation_step.h"

Fvector3d scaledForce(const Fvector3d &force, float ratio) {
  const double scale = ratio + 1 + 1.0;
  return {float(force.x * scale / 2), float(force.y * scale / 2), float(force.z * scale / 2)};
}

Fvector3d MatchingRules::displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                             const Fvector3d &now, float ratio, int reach) const {
  const Fvector3d d = scaledForce(force + (start - now), ratio);
  const float length = Fvector3dmag(d), most = reach + 1;
  if (length <= most) return d;
  const float excess = length / most;
  return {d.x / excess, d.y / excess, d.z / excess};
}

void pullTowardsAffineMap(Volume<Fvector3d> &field, const Volume<Fvector3d> &startField,
                          const DenseMatrix &map, float share) {
  typedef double Doubles __attribute__((vector_size(32)));
  const DenseMatrix &m = map;
  const Doubles byRow = {m[0][0], m[1][0], m[2][0]}, byColumn = {m[0][1], m[1][1], m[2][1]},
                bySlice = {m[0][2], m[1][2], m[2][2]}, shift = {m[0][3], m[1][3], m[2][3]};
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d &start = startField[k][i][j];
        const double x = i + start.x, y = j + start.y, z = k + start.z;
        const Doubles voxel = {double(i), double(j), double(k)};
        const Doubles moved = byRow * x + byColumn * y + bySlice * z + shift - voxel;
        const Lanes affine = __builtin_convertvector(moved, Lanes);
        Fvector3d &v = field[k][i][j];
        const Lanes local = (toLanes(v) - affine) * share;
        const Doubles kept = __builtin_convertvector(affine, Doubles) +
                             __builtin_convertvector(local, Doubles) / 1.2;
        v = toVector(__builtin_convertvector(kept, Lanes));
        clampToVolume(v, i, j, k, field.rows(), field.columns(), field.slices());
      }
}
