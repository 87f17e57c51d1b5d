/*
 * Labels the target's voxels by letting similar patches of the atlases vote. Each method lists its
 * points, sets up a PatchVoting and passes it a function that weighs one point's candidates. Two
 * methods add up the weighted votes per voxel and class and label from the sums. The nonlocal
 * method instead picks a winning class for each estimate first and then counts the winners.
 */
#include "label-fusion/fusion_methods.h"

#include <algorithm>
#include <cstdio>

#include "label-fusion/coefficients.h"
#include "label-fusion/patch_votes.h"

namespace {

PatchVoting makeVoting(const FusionRun &run, const Points &points, const PatchSearchRules &rules,
                       int radius) {
  return {{run.target.image, imagesOf(run.atlases), extentOf(points), rules},
          labelsOf(run.atlases),
          run.classes,
          radius};
}

bool closer(const Candidate &a, const Candidate &b) {
  return a.distance < b.distance;
}

}  // namespace

Bytes LocalWeightedVoting(const FusionRun &run) {
  const FusionSettings &s = run.settings;
  const Points points = listPoints(run.mask, run.mask);
  // The search size and the estimation radius are both 0 here, whatever the settings say.
  const PatchVoting voting = makeVoting(run, points, {s.PatchSize, 0, s.NeedNormalization}, 0);
  auto weigh = [&](const Ivector3d &, Candidates &candidates, std::string &) {
    float sum = 0;
    for (Candidate &c : candidates) sum += c.weight = patchWeight(c.distance, s.Sigma);
    // If the intensities differ too much, all weights are rounded to 0. Then only the closest patch
    // votes.
    if (sum == 0) std::min_element(candidates.begin(), candidates.end(), closer)->weight = 1;
  };
  return labelVoxels(points, voting.sumVotes(points, weigh, points, run.mask), run.classes,
                     run.mask);
}

Bytes NonLocalLabeling(const FusionRun &run) {
  const FusionSettings &s = run.settings;
  const Points points = listPoints(run.mask, run.target.image);
  printf("Totally %zu points need to be processed.\n", points.size());
  const PatchVoting voting =
      makeVoting(run, points, {s.PatchSize, s.SearchSize, s.NeedNormalization, s.NCC_Threshold},
                 s.MultipleEstimationRadius);
  auto weigh = [&](const Ivector3d &, Candidates &candidates, std::string &) {
    if (candidates.empty()) return;
    // Adding the least distance to the scale adapts it to the point, so the weights cannot all
    // vanish when every patch differs a lot. With Sigma 1 and distances 4 and 10, the scale is 5
    // and the weights are about 0.45 and 0.14. If both Sigma and the least distance are 0,
    // patchWeight() lets only exact matches vote.
    const float least = std::min_element(candidates.begin(), candidates.end(), closer)->distance;
    for (Candidate &c : candidates) c.weight = patchWeight(c.distance, s.Sigma + least);
  };

  // Each point estimates the labels of all voxels around it, and each voxel gets its most frequent
  // estimate. Points that are not in the list count as votes for the background.
  const Points voxels = listPoints(run.mask, run.mask);
  const Volume<int> numbers = numberVoxels(voxels, run.mask);
  const int classes = run.classes.count(), estimates = voting.offsets().size();
  // One row per voxel and one column per offset. Entries that no point fills stay 0 and count as
  // background later.
  std::vector<unsigned char> table(voxels.size() * estimates);
  voting.vote(points, weigh, [&](size_t point, const Votes &votes) {
    std::vector<unsigned char> best(estimates);  // stays 0, the background, if no class gets a vote
    std::vector<float> most(estimates);
    for (const ClassVotes &own : votes)
      for (int j = 0; j < estimates; j++)
        if (own.weights[j] > most[j]) {
          // Only a larger weight replaces the best one, so a tie goes to the class that comes
          // first in `votes`.
          most[j] = own.weights[j];
          best[j] = own.classIndex;
        }
    for (int j = 0; j < estimates; j++) {
      // Numbers start at 1, and 0 marks a place that is not in `voxels`, whose estimate is
      // dropped. With 27 estimates, offset 5 of voxel 3 goes to entry 2 * 27 + 5 = 59.
      const int voxel = clampedVoxel(numbers, points[point] + voting.offsets()[j]);
      if (voxel) table[(voxel - 1LL) * estimates + j] = best[j];
    }
  });
  if (estimates > 1) puts("majority voting on the multiple estimations");
  std::vector<float> counts(voxels.size() * classes);
  // The integer division recovers the voxel's row: with 27 estimates and 4 classes, entry 59
  // belongs to row 2, and a vote for class 1 raises counts[9].
  for (size_t i = 0; i < table.size(); i++) counts[i / estimates * classes + table[i]]++;
  return labelVoxels(voxels, counts, run.classes, run.mask);
}

Bytes SparseLabeling(const FusionRun &run) {
  const FusionSettings &s = run.settings;
  const Points points = listPoints(run.mask, run.target.image);
  printf("totally %zu points need to process.\n", points.size());
  puts("Start to compute.");
  const PatchVoting voting = makeVoting(
      run, points, {s.PatchSize, s.SearchSize, s.NeedNormalization, s.NCC_Threshold, 0.1, 2},
      s.MultipleEstimationRadius);
  auto weigh = [&](const Ivector3d &point, Candidates &candidates, std::string &log) {
    // Keeps a tenth, but at least 2 and at most 500, rounded down: 1000 candidates leave 100, 25
    // leave 2 and 8000 leave 500. This also limits the size of the system to solve.
    keepClosest(candidates, std::min(500.0, std::max(2.0, 0.1 * candidates.size())));
    // With a fallback of 1, all remaining candidates vote equally if the solver finds no
    // coefficients.
    weighBySparseSum(voting.search(), point, s.SparsenessLambda, 1, noCoefficient, candidates, log);
  };
  const Points voxels = listPoints(run.mask, run.mask);
  // Here the weights themselves are summed over the estimates, so a confident estimate counts for
  // more than a weak one, unlike in NonLocalLabeling().
  const std::vector<float> sums = voting.sumVotes(points, weigh, voxels, run.mask);
  if (s.MultipleEstimationRadius > 0) puts("majority voting on the multiple estimations");
  return labelVoxels(voxels, sums, run.classes, run.mask);
}
