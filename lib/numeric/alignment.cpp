#include "lib/numeric/alignment.h"

void AffineFit::add(const Fvector3d &point, const Fvector3d &target) {
  double from[4] = {point.x, point.y, point.z, 1}, to[4] = {target.x, target.y, target.z, 1};
  from[dimensions_] = to[dimensions_] = 1;
  for (int i = 0; i <= dimensions_; i++)
    for (int j = 0; j <= dimensions_; j++) {
      pointPoint_[i][j] += from[i] * from[j];
      targetPoint_[i][j] += to[i] * from[j];
    }
}

// Flat means that the standard deviation of the points' distances from the plane or line is at most
// about a hundredth of a voxel.
bool AffineFit::isFlat() const {
  const auto &sums = pointPoint_;
  const double n = sums[dimensions_][dimensions_];
  double c[3][3] = {};  // covariances of the coordinates
  for (int i = 0; i < dimensions_; i++)
    for (int j = 0; j < dimensions_; j++)
      c[i][j] = (sums[i][j] - sums[i][dimensions_] / n * sums[j][dimensions_]) / n;
  // The determinant divided by the sum of the principal minors lies between a third of the smallest
  // eigenvalue and that eigenvalue.
  const double inPlane = c[0][0] * c[1][1] - c[0][1] * c[0][1];
  if (dimensions_ == 2) return inPlane <= 1e-4 * (c[0][0] + c[1][1]);
  const double minors =
      inPlane + c[0][0] * c[2][2] - c[0][2] * c[0][2] + c[1][1] * c[2][2] - c[1][2] * c[1][2];
  const double determinant = c[2][2] * inPlane - c[1][2] * (c[0][0] * c[1][2] - c[0][1] * c[0][2]) +
                             c[0][2] * (c[0][1] * c[1][2] - c[1][1] * c[0][2]);
  return determinant <= 1e-4 * minors;
}

DenseMatrix AffineFit::map() const {
  if (isFlat()) requireRegular(2);
  const int n = dimensions_ + 1;
  DenseMatrix pointPoint(n, n), targetPoint(n, n), map(n, n);
  for (int i = 0; i < n; i++)
    for (int j = 0; j < n; j++) {
      pointPoint[i][j] = pointPoint_[i][j];
      targetPoint[i][j] = targetPoint_[i][j];
    }
  Mat_Inverse(pointPoint, pointPoint);
  Mat_A_equal_BxC(map, targetPoint, pointPoint);
  return map;
}

Fvector3d applyAffine(const DenseMatrix &map, const Fvector3d &point) {
  const double from[4] = {point.x, point.y, point.z, 1};
  float to[3];
  for (int i = 0; i < 3; i++) {
    double sum = 0;
    for (int k = 0; k < 4; k++) sum += map[i][k] * from[k];
    to[i] = float(sum);
  }
  return {to[0], to[1], to[2]};
}

DenseMatrix alignPoints(const Fvector3d *targets, Fvector3d *points, int n) {
  AffineFit fit;
  for (int i = 0; i < n; i++) fit.add(points[i], targets[i]);
  DenseMatrix map = fit.map();
  for (int i = 0; i < n; i++) points[i] = applyAffine(map, points[i]);
  return map;
}

void AlignmentObjectToModel(const Fvector3d *model, Fvector3d *object, DenseMatrix &inverse,
                            int n) {
  Mat_Inverse(alignPoints(model, object, n), inverse);
}
