// Least-squares affine maps between corresponding points.
#pragma once

#include "lib/numeric/matrix_numeric.h"

// Finds the affine map that carries points onto their targets, fed pair by pair.
class AffineFit {
 public:
  // With two dimensions all points lie in one plane, and only their x and y count.
  explicit AffineFit(int dimensions = 3) : dimensions_(dimensions) {}
  void add(const Fvector3d &point, const Fvector3d &target);
  // The map of homogeneous points, 4 x 4 or in a plane 3 x 3. Flat points have no single best one,
  // and end the program.
  DenseMatrix map() const;

 private:
  bool isFlat() const;

  int dimensions_;
  double pointPoint_[4][4] = {}, targetPoint_[4][4] = {};
};

Fvector3d applyAffine(const DenseMatrix &map, const Fvector3d &point);

// Moves the n points as near to their targets as an affine map can, and returns that map.
DenseMatrix alignPoints(const Fvector3d *targets, Fvector3d *points, int n);

// Moves the object onto the model; `inverse` (4 x 4) gets the map that takes it back.
void AlignmentObjectToModel(const Fvector3d *model, Fvector3d *object, DenseMatrix &inverse, int n);
