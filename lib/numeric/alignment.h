// Least-squares affine maps between pairs of corresponding points.
#pragma once

#include "lib/numeric/matrix_numeric.h"

// Finds the affine map that best maps points to their targets. Add the pairs one by one.
class AffineFit {
 public:
  // In two dimensions, only x and y are used.
  explicit AffineFit(int dimensions = 3) : dimensions_(dimensions) {}
  void add(const Fvector3d &point, const Fvector3d &target);
  // Whether the points lie almost in a plane (in two dimensions: on a line), so that the best map
  // is not unique.
  bool isFlat() const;
  // Returns the matrix for homogeneous coordinates, 4 x 4 or, in two dimensions, 3 x 3. Ends the
  // program if the points are flat.
  DenseMatrix map() const;

 private:
  int dimensions_;
  double pointPoint_[4][4] = {}, targetPoint_[4][4] = {};
};

Fvector3d applyAffine(const DenseMatrix &map, const Fvector3d &point);

// Finds the affine map that best takes the n points to their targets, applies it to the points and
// returns it.
DenseMatrix alignPoints(const Fvector3d *targets, Fvector3d *points, int n);

// Aligns the object to the model by an affine map, and stores the inverse map in `inverse` (4 x 4).
void AlignmentObjectToModel(const Fvector3d *model, Fvector3d *object, DenseMatrix &inverse, int n);
