/*
 * Supports the fusion of random subsets of the atlases. drawSubset() yields indexes into
 * run.atlases, subsetVoting() sets up voting with just those atlases, and keepShare() thins out a
 * point's candidates. meanDice() scores a result against the target's own labels. The draws use
 * the global rand(), so they depend on its seed and on earlier calls.
 */
#include "label-fusion/ensemble.h"

#include <cstdlib>

std::vector<int> drawSubset(const FusionSettings &s) {
  std::vector<int> subset;
  std::vector<bool> used(s.BestAtlasNum);
  // Ends only if EnsampleAtlasNum is at most BestAtlasNum. A repeated draw leaves the size
  // unchanged, so the same place is drawn again. With a base of 2 and 5 best atlases, the first
  // two places get atlases 0 and 1, and later ones get 2 + rand() % 3, which is 2 to 4.
  while (int(subset.size()) < s.EnsampleAtlasNum) {
    int atlas = subset.size();
    if (atlas >= s.EnsampleBaseNum)
      atlas = s.EnsampleBaseNum + rand() % (s.BestAtlasNum - s.EnsampleBaseNum);
    if (used[atlas]) continue;
    used[atlas] = true;
    subset.push_back(atlas);
  }
  return subset;
}

void printSubset(const std::vector<int> &subset) {
  for (int atlas : subset) printf("%d \n", atlas);
  puts("");
}

PatchVoting subsetVoting(const FusionRun &run, const std::vector<int> &subset, const Points &points,
                         double relaxation) {
  const FusionSettings &s = run.settings;
  std::vector<const Volume<float> *> images;
  std::vector<const Bytes *> labels;
  for (int atlas : subset) {
    images.push_back(&run.atlases[atlas].floats);
    labels.push_back(&run.atlases[atlas].labels);
  }
  const PatchSearchRules rules = {s.PatchSize, s.SearchSize, false, s.NCC_Threshold, relaxation, 3};
  return {{run.target.floats, images, extentOf(points), rules},
          labels,
          run.classes,
          s.MultipleEstimationRadius};
}

// With a fraction of 0.25, 400 candidates give 100, 8 give 5, 3 give 3 and 8000 give 1024.
int countToKeep(int candidates, float SelectPercentage) {
  return std::min<int>(candidates,
                       std::min(1024.0f, std::max(5.0f, SelectPercentage * candidates)));
}

std::string keepShare(float SelectPercentage, const Ivector3d &point, Candidates &candidates) {
  const int valid = candidates.size(), top = countToKeep(valid, SelectPercentage);
  keepClosest(candidates, top);
  if (int(candidates.size()) == top) return "";
  char line[200];
  snprintf(line, sizeof line, "index=-1 TopNum = %d  ValidNum = %d [%d %d %d]\n", top, valid,
           point.x, point.y, point.z);
  return line;
}

float meanDice(const FusionRun &run, const Bytes &result) {
  return meanOf(ComputeDiceRatio(run.target.labels, result, run.classes));
}
