/*
 * Builds the lookup from moved positions back to the first frame's driving voxels, and pulls a
 * frame's field towards the affine map fitted to its movement since `startField`.
 */
#include "registration/intensity-series/joint_matching.h"

#include "registration/engine/deformation_step.h"

InverseMap::InverseMap(const Series &series, int frame) {
  const Volume<Fvector3d> &field = series.fields[frame];
  VerticesImg_ = Volume<Ivector3d>::tryMake(field.rows(), field.columns(), field.slices());
  if (VerticesImg_.size() == 0) fail("memeoy application in VerticesImg");
  std::fill(VerticesImg_.begin(), VerticesImg_.end(), Ivector3d{-1, -1, -1});
  for (const Ivector3d &voxel : series.FixedVerMdl1st) {
    const Ivector3d to = movedVoxel(voxel, field);
    if (!field.contains(to)) continue;
    // If the field moves several driving voxels here, the last one in the list wins.
    VerticesImg_[to] = voxel;
    reach_ = std::max(reach_, std::abs(to.x - voxel.x));
  }
}

void pullTowardsAffineMap(Series &series, int frame, const Volume<Fvector3d> &startField) {
  Volume<Fvector3d> &field = series.fields[frame];
  std::vector<Fvector3d> from, to;
  for (const Ivector3d &p : series.FixedVerMdl1st) {
    from.push_back(toFloat(p) + startField[p]);
    to.push_back(toFloat(p) + field[p]);
  }
  const DenseMatrix Transform = affineMovement(from, to);
  Mat_Print(Transform);
  const double rest = series.ratio_iteration - 1.0;
  // Grows as the run proceeds: about 0.4 at ratio 0, 0.70 at 0.75 and 0.9 at 1.
  const float share = 0.4 + 0.5 * std::exp(-(rest * rest) / 2 / 0.25 / 0.25);
  pullTowardsAffineMap(field, startField, Transform, share);
}
