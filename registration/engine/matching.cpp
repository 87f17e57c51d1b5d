/*
 * Builds the lists of trial displacements for a search. A list stores its step lengths once and
 * refers to them by index, so the entries of `order` must stay valid whenever `steps` changes.
 * shortestFirst can reorder a list from any of the other builders.
 */
#include "registration/engine/matching.h"

#include <algorithm>
#include <cstdio>

#include "lib/numeric/vector_geometry.h"

Candidates candidatesByShell(int reach, int increment) {
  // Integer division rounds the reach to a multiple: reach 4 with increment 3 gives side 3 and
  // half 1, so the steps are -3, 0 and 3.
  const int side = 2 * reach / increment + 1, half = side / 2;
  Candidates candidates;
  for (int step = -half; step <= half; step++) candidates.steps.push_back(step * increment);
  candidates.order = calculate_hood_byIncreasingRadius(side);
  // Turns offsets around 0 into indices, as the step 0 has the index `half`.
  for (Ivector3d &e : candidates.order) e = {e.x + half, e.y + half, e.z + half};
  printf("search nbr num:%d with rad %d\n", int(candidates.order.size()), side);
  return candidates;
}

namespace {

// Combines all n steps in the row index, all n in the column index, and those steps in the slice
// index that have the numbers z.x to z.y.
Candidates inRaster(std::vector<float> steps, int n, Ivector2d z) {
  Candidates candidates{std::move(steps), {}};
  for (int x = 0; x < n; x++)
    for (int y = 0; y < n; y++)
      for (int k = z.x; k <= z.y; k++) candidates.order.push_back({x, y, k});
  return candidates;
}

std::vector<float> stepsWithin(int reach, int increment) {
  std::vector<float> steps;
  // Zero can be missing: reach 5 with increment 2 gives -5, -3, -1, 1, 3 and 5.
  for (int step = -reach; step <= reach; step += increment) steps.push_back(step);
  return steps;
}

}  // namespace

Candidates candidatesInRaster(int reach, int increment) {
  const std::vector<float> steps = stepsWithin(reach, increment);
  const int n = steps.size();
  return inRaster(steps, n, {0, n - 1});
}

Candidates candidatesInPlane(int reach, int increment) {
  std::vector<float> steps = stepsWithin(reach, increment);
  const int n = steps.size();
  // n was taken before this extra 0, so rows and columns do not use it, while the slice index is
  // fixed to it.
  steps.push_back(0);
  return inRaster(steps, n, {n, n});
}

Candidates shortestFirst(Candidates candidates) {
  const auto length = [&](const Ivector3d &e) { return Fvector3dmag(candidates[e]); };
  std::vector<Ivector3d> &order = candidates.order;
  std::stable_sort(order.begin(), order.end(),
                   [&](const Ivector3d &a, const Ivector3d &b) { return length(a) < length(b); });
  if (length(order[0]) > 0) {
    // Appending the step at the end leaves the existing indices valid.
    const int zero = candidates.steps.size();
    candidates.steps.push_back(0);
    order.insert(order.begin(), {zero, zero, zero});
  }
  return candidates;
}
