/*
 * Does the parts of an iteration that don't depend on the attribute type. voxelsToVisit picks
 * about a third of the driving voxels for the search; once the field has changed, affineMovement
 * fits one map to their old and new positions, and pullTowardsAffineMap blends the field with that
 * map.
 */
#include "registration/engine/deformation_step.h"

#include "registration/engine/run.h"

// For n = 10 and a start of 4, the result is 4, 7, 0, 3, and the next call starts at 3. For n = 0
// the loop doesn't run and the start is kept.
std::vector<int> voxelsToVisit(int n, int &Start_Search_Point) {
  std::vector<int> visited;
  for (int k = 0; k < n; k += 3) visited.push_back((Start_Search_Point + k) % n);
  if (!visited.empty()) Start_Search_Point = visited.back();
  return visited;
}

DenseMatrix affineMovement(const std::vector<Fvector3d> &from, const std::vector<Fvector3d> &to,
                           int dimensions) {
  AffineFit fit(dimensions);
  for (size_t i = 0; i < from.size(); i++) fit.add(from[i], to[i]);
  if (dimensions == 3 && fit.isFlat())
    warn("The driving voxels (distinctive voxels to match) all lie in one plane. %s", sizeAdvice);
  return fit.map();
}

void pullTowardsAffineMap(Volume<Fvector3d> &field, const Volume<Fvector3d> &startField,
                          const DenseMatrix &map, float share, double divisor) {
  typedef double Doubles __attribute__((vector_size(32)));
  // In two dimensions, the map has no column for slices.
  const int dimensions = map.rows - 1;
  // Each vector holds one column of the map, so a voxel needs no loop over the axes.
  Doubles byRow = {}, byColumn = {}, bySlice = {}, shift = {};
  for (int i = 0; i < dimensions; i++) {
    byRow[i] = map[i][0];
    byColumn[i] = map[i][1];
    if (dimensions == 3) bySlice[i] = map[i][2];
    shift[i] = map[i][dimensions];
  }
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d &start = startField[k][i][j];
        const double x = i + start.x, y = j + start.y, z = k + start.z;
        const Doubles voxel = {double(i), double(j), double(k)};
        // Subtracting the voxel turns the mapped position into a displacement, which is what the
        // field stores.
        const Doubles moved = byRow * x + byColumn * y + bySlice * z + shift - voxel;
        const Lanes affine = __builtin_convertvector(moved, Lanes);
        Fvector3d &v = field[k][i][j];
        // With share 0.6 and divisor 1.2, half of the difference remains: an affine value of 2 and
        // a field value of 5 give 2 + 1.8 / 1.2 = 3.5.
        const Lanes local = (toLanes(v) - affine) * share;
        const Doubles kept = __builtin_convertvector(affine, Doubles) +
                             __builtin_convertvector(local, Doubles) / divisor;
        v = toVector(__builtin_convertvector(kept, Lanes));
        clampToVolume(v, {i, j, k}, field.rows(), field.columns(), field.slices());
      }
}
