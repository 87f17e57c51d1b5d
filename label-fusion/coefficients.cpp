/*
 * Narrows a point's candidates and turns them into weighted votes. Distances decide which
 * candidates stay; the patches of those that remain form a dictionary, from which a sparse solver
 * builds up the target's patch. Its coefficients become the weights. They are matched to
 * candidates by index alone, so the list must not be reordered or shortened between patchesOf()
 * and useCoefficients().
 */
#include "label-fusion/coefficients.h"

#include <cmath>

float patchWeight(float distance, float scale) {
  return scale > 0 ? std::exp(-distance / scale) : distance == 0;
}

void keepClosest(Candidates &candidates, int count) {
  // Pairs compare by distance, then by index, which settles ties. Distances that are not finite
  // stay out, as a NaN would break the ordering that the sort relies on.
  std::vector<std::pair<float, int>> order;
  for (size_t i = 0; i < candidates.size(); i++)
    if (std::isfinite(candidates[i].distance)) order.push_back({candidates[i].distance, i});
  // Clamped to the finite candidates, since the sort must not reach past the end of `order`.
  count = std::min<int>(count, order.size());
  std::partial_sort(order.begin(), order.begin() + count, order.end());
  Candidates closest;
  for (int i = 0; i < count; i++) closest.push_back(candidates[order[i].second]);
  candidates.swap(closest);
}

std::vector<double> targetPatch(const PatchSearch &search, const Ivector3d &point) {
  std::vector<float> patch(search.patchLength());
  search.copyTargetPatch(point, patch.data());
  return {patch.begin(), patch.end()};
}

Dictionary patchesOf(const PatchSearch &search, const Candidates &candidates) {
  Dictionary patches(search.patchLength(), candidates.size());
  std::vector<float> patch(search.patchLength());
  for (int i = 0; i < patches.count; i++) {
    search.copyPatch(candidates[i], patch.data());
    std::copy(patch.begin(), patch.end(), patches[i]);
  }
  return patches;
}

bool useCoefficients(const std::vector<double> &x, float fallback, Candidates &candidates) {
  const bool none = std::all_of(x.begin(), x.end(), [](double value) { return value == 0; });
  for (size_t i = 0; i < candidates.size(); i++) candidates[i].weight = none ? fallback : x[i];
  return !none;
}

void weighBySparseSum(const PatchSearch &search, const Ivector3d &point, float lambda,
                      float fallback, const char *message, Candidates &candidates,
                      std::string &log) {
  if (candidates.empty()) return;
  std::vector<double> x(candidates.size());
  L1L2Solver(patchesOf(search, candidates), targetPatch(search, point), x, lambda, {}, log);
  if (useCoefficients(x, fallback, candidates)) return;
  for (size_t i = 0; i < candidates.size(); i++) log += message;
}
