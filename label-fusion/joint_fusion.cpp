#include "label-fusion/joint_fusion.h"

#include <cstdlib>
#include <ctime>

#include "label-fusion/ensemble.h"
#include "label-fusion/side_by_side.h"

namespace {

// Returns the normalised difference between each candidate's patch and the target's patch.
std::vector<float> normalisedDifferences(const PatchSearch &search, const Ivector3d &point,
                                         const Candidates &candidates) {
  const int length = search.patchLength();
  std::vector<float> target(length), differences(length * candidates.size());
  search.copyTargetPatch(point, target.data());
  float *next = differences.data();
  for (const Candidate &candidate : candidates) {
    search.copyPatch(candidate, next);
    for (int i = 0; i < length; i++) next[i] -= target[i];
    NormalizePatch(next, length);
    next += length;
  }
  return differences;
}

// Returns about 1 if two candidates differ from the target in the same way, and about 0 if they
// differ in opposite ways. `product` is the inner product of their normalised differences.
float ComputePopulationPrior(float product, int length) {
  if (length == 1) return 0.5f;  // patches of one voxel have no correlation
  const float correlation = product / (length - 1.0);
  return (correlation + 1) * 0.5f;
}

// Returns 0, 0.5 or 1 if neither, one or both of the labels a and b differ from the previous label.
float CalculateIndividualPrior(unsigned char a, unsigned char b, unsigned char previous) {
  return ((a != previous) + (b != previous)) * 0.5f;
}

// How strongly pairs of candidates are penalised. If populationWeight is 1, the labels found so far
// have no influence.
struct PairTerm {
  double strength;
  float populationWeight;
};

// Returns the matrix B for Solve(): a penalty for each pair of candidates.
std::vector<double> pairTerms(const PatchVoting &voting, const Ivector3d &point,
                              unsigned char previous, const Candidates &candidates,
                              const PairTerm &term) {
  const int n = candidates.size(), length = voting.search().patchLength();
  const std::vector<float> differences = normalisedDifferences(voting.search(), point, candidates);
  SideBySide<float> patches(length, n);
  for (int m = 0; m < n; m++) patches.set(m, &differences[m * length]);
  std::vector<float> products(patches.roundedUp(n));
  std::vector<double> B(n * n);
  for (int m = 0; m < n; m++) {
    const int first = m / patches.atOnce * patches.atOnce;
    sumProducts(patches, &differences[m * length], first, n, &products[first]);
    for (int k = m; k < n; k++) {
      const float population = ComputePopulationPrior(products[k], length);
      const float individual = CalculateIndividualPrior(voting.labelOf(candidates[m]),
                                                        voting.labelOf(candidates[k]), previous);
      const float weighted = population * term.populationWeight;
      B[m * n + k] = B[k * n + m] =
          (weighted + individual * (1.0 - term.populationWeight)) * term.strength;
    }
  }
  return B;
}

// Subtracts the mean of all patches, including the target's, from each of them.
void centre(std::vector<double> &target, Dictionary &patches) {
  std::vector<float> mean(target.begin(), target.end());
  for (int c = 0; c < patches.count; c++)
    for (int i = 0; i < patches.length; i++) mean[i] += patches[c][i];
  for (int i = 0; i < patches.length; i++) {
    mean[i] /= patches.count + 1;
    target[i] -= mean[i];
    for (int c = 0; c < patches.count; c++) patches[c][i] -= mean[i];
  }
}

Bytes fuseJointly(const FusionRun &run, const std::vector<int> &subset, const Points &points,
                  const Bytes &previous, float populationWeight) {
  const FusionSettings &s = run.settings;
  const PatchVoting voting = subsetVoting(run, subset, points, 0.05);
  auto weigh = [&](const Ivector3d &p, Candidates &candidates, std::string &log) {
    log += keepShare(s.SelectPercentage, p, candidates);
    if (candidates.empty()) return;
    const std::vector<double> B =
        pairTerms(voting, p, previous[p], candidates, {s.QuadticTermStrethness, populationWeight});
    std::vector<double> target = targetPatch(voting.search(), p);
    Dictionary patches = patchesOf(voting.search(), candidates);
    centre(target, patches);
    const std::vector<double> x =
        Solve(patches, B, target, {s.SparsenessLambda, s.Q2L1L2Iterations});
    if (!useCoefficients(x, 0.005f, candidates))
      log += "X=0 go majority voting @ (" + std::to_string(p.x) + " " + std::to_string(p.y) + " " +
             std::to_string(p.z) + ") with Valid num " + std::to_string(candidates.size()) + "\n";
  };
  return labelVoxels(points, voting.sumVotes(points, weigh, points, run.mask), run.classes,
                     run.mask);
}

// Labels the target with one subset of the atlases. Repeats this as long as the overlap with the
// target's own labels increases, but at most TotalIter times.
Bytes fuseSubset(const FusionRun &run, const std::vector<int> &subset, Points points) {
  const FusionSettings &s = run.settings;
  Bytes best = Bytes::like(run.mask);
  float bestScore = -1, populationWeight = 1;
  for (int k = 1; k <= s.TotalIter; k++) {
    if (k > 1) {
      points = listPoints(EnlargeMask(best, s.DilationRadius), run.target.image);
      populationWeight = s.QuadticTermStrethness_Second;
    }
    Bytes result = fuseJointly(run, subset, points, best, populationWeight);
    const float score = meanDice(run, result);
    printf("%d: %f\n", k + 1, score);
    if (bestScore >= score) break;
    bestScore = score;
    best = std::move(result);
  }
  return best;
}

}  // namespace

Bytes EnsampleJointPBL(const FusionRun &run) {
  const FusionSettings &s = run.settings;
  const Points points = listPoints(run.mask, run.target.image);
  printf("totally %zu points need to process.\n", points.size());
  srand(time(nullptr));
  std::vector<std::vector<int>> subsets;
  for (int c = 1; c <= s.EmsampleTimes; c++) {
    subsets.push_back(drawSubset(s));
    printf("Ensample order of %d is: \n", c);
    printSubset(subsets.back());
  }

  std::vector<Bytes> results;
  int bestCase = 0;
  float bestRatio = -1;
  for (int c = 1; c <= s.EmsampleTimes; c++) {
    printf("Processing the en-sample case $%d\n", c);
    results.push_back(fuseSubset(run, subsets[c - 1], points));
    const float ratio = meanDice(run, results.back());
    printf("Ensample case %d  Overall Ratio is %f\n", c, ratio);
    if (ratio > bestRatio) {
      bestRatio = ratio;
      bestCase = c;
    }
  }
  printf("\nBest Case is %d (%f)\n", bestCase, bestRatio);
  return MajorityVoting(pointersTo(results), run.mask);
}
