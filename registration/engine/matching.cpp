#include "registration/engine/matching.h"

#include <algorithm>
#include <cstdio>

#include "lib/numeric/vector_geometry.h"

Candidates candidatesByShell(int reach, int increment) {
  const int side = 2 * reach / increment + 1, half = side / 2;
  Candidates candidates;
  for (int step = -half; step <= half; step++) candidates.steps.push_back(step * increment);
  candidates.order = calculate_hood_byIncreasingRadius(side);
  for (Ivector3d &e : candidates.order) e = {e.x + half, e.y + half, e.z + half};
  printf("search nbr num:%d with rad %d\n", int(candidates.order.size()), side);
  return candidates;
}

namespace {

// All displacements on the raster, shortest first. Displacements across slices are left out if
// `acrossSlices` is false.
Candidates inRaster(int reach, int increment, bool acrossSlices) {
  Candidates candidates;
  for (int step = -reach; step <= reach; step += increment) candidates.steps.push_back(step);
  const int n = candidates.steps.size();
  const bool skipsZero = acrossSlices && reach % increment != 0;
  if (skipsZero || !acrossSlices) candidates.steps.push_back(0);
  // Without 0, voxels that match where they are would have to move.
  if (skipsZero) candidates.order.push_back({n, n, n});
  const int first = acrossSlices ? 0 : n, last = acrossSlices ? n - 1 : n;
  for (int x = 0; x < n; x++)
    for (int y = 0; y < n; y++)
      for (int k = first; k <= last; k++) candidates.order.push_back({x, y, k});
  std::stable_sort(candidates.order.begin(), candidates.order.end(),
                   [&](const Ivector3d &a, const Ivector3d &b) {
                     return Fvector3dmag(candidates[a]) < Fvector3dmag(candidates[b]);
                   });
  return candidates;
}

}  // namespace

Candidates candidatesInRaster(int reach, int increment) {
  return inRaster(reach, increment, true);
}

Candidates candidatesInPlane(int reach, int increment) {
  return inRaster(reach, increment, false);
}
