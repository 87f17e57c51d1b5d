/*
 * Labels voxels by the votes of atlas patches, one stage per call of JointLabelFusion. For each
 * point, a callback first raises the distances of candidates that the priors speak against, then
 * keeps a share of them, and then turns these into voting weights; the priors must come first
 * because they affect which candidates are kept. PatchVoting runs the callback in parallel, so the
 * patch sets, which contain scratch space, are built anew in each call. The summed votes give the
 * labels, some of which a confidence volume may reset to 0.
 */
#include "label-fusion/two_stage_fusion.h"

#include <limits>

#include "label-fusion/side_by_side.h"
#include "lib/volume/float_volume.h"
#include "lib/volume/volume_files.h"

namespace {

// A set of patches with their labels.
class LabelledPatches {
 public:
  // sumSquaredDifferences writes whole groups, so 40 patches need room for 64 distances.
  LabelledPatches(int length, int count)
      : labels_(count), patches_(length, count), distances_(patches_.roundedUp(count)) {}

  // Must be called once per number: a second call would count the new label without removing the
  // old one from counts_.
  void set(int number, const std::vector<float> &patch, unsigned char label) {
    labels_[number] = label;
    counts_[label]++;
    patches_.set(number, patch.data());
  }

  // Returns the fraction of patches whose label differs from `label`. Patches that are similar to
  // `patch` have more weight, and patch number `except` is ignored. Returns 0 if no patches are
  // left.
  float differingShare(const std::vector<float> &patch, unsigned char label, float sigma,
                       int except = -1) {
    const int count = labels_.size(), others = count - (except >= 0),
              agreeing = counts_[label] - (except >= 0 && labels_[except] == label);
    // Settles the unanimous cases without computing distances: 1 if every remaining patch has
    // another label, 0 if all agree or none are left.
    if (agreeing == 0 || agreeing == others) return agreeing < others;

    sumSquaredDifferences(patches_, patch.data(), 0, count, distances_.data());
    for (float &distance : distances_) distance /= patches_.length();
    // If `patch` is itself number `except`, its distance is 0 and would always become `least`.
    if (except >= 0) distances_[except] = std::numeric_limits<float>::infinity();
    const float least = *std::min_element(distances_.begin(), distances_.begin() + count);
    float agreeingSum = 0, differingSum = 0;
    for (int j = 0; j < count; j++) {
      if (j == except) continue;
      const float weight = patchWeight(distances_[j], sigma + least);
      const bool agrees = labels_[j] == label;
      agreeingSum += agrees ? weight : 0;
      differingSum += agrees ? 0 : weight;
    }
    return differingSum / (agreeingSum + differingSum);
  }

 private:
  int counts_[256] = {};
  std::vector<unsigned char> labels_;
  SideBySide<float> patches_;
  std::vector<float> distances_;
};

// The target's own patches around a point, with the labels found so far.
LabelledPatches neighbours(const PatchSearch &search, const Ivector3d &point,
                           const Bytes &previous) {
  // The window is listed first because LabelledPatches must know the number of patches when it is
  // created.
  Points window;
  search.visitWindow(point, [&](const Ivector3d &p) { window.push_back(p); });
  LabelledPatches patches(search.patchLength(), window.size());
  std::vector<float> patch(search.patchLength());
  for (size_t i = 0; i < window.size(); i++) {
    search.copyTargetPatch(window[i], patch.data());
    patches.set(i, patch, previous[window[i]]);
  }
  return patches;
}

// Returns a distance beyond which no candidate can be among the `count` closest ones, even after
// the priors have been added. Each prior adds between 0 and `strength`.
float farthestOfUse(const Candidates &candidates, int count, float strength) {
  // Negative priors would lower the distances, so no finite limit is given.
  if (strength < 0) return std::numeric_limits<float>::infinity();
  std::vector<float> distances;
  for (const Candidate &c : candidates) distances.push_back(c.distance + strength);
  // For distances 1, 2 and 5, count 2 and strength 0.5, the result is 2.5: two candidates end at
  // 2.5 or less, while the third starts at 5. `count` must be from 1 to the number of candidates.
  std::nth_element(distances.begin(), distances.begin() + count - 1, distances.end());
  return distances[count - 1];
}

// Increases the distances of candidates whose labels differ from those of similar patches.
void addPriors(const FusionRun &run, const FusionStage &stage, const PatchVoting &voting,
               const Ivector3d &point, Candidates &candidates) {
  if (candidates.empty()) return;
  const FusionSettings &s = run.settings;
  const PatchSearch &search = voting.search();
  const float strength = stage.first ? s.QuadticTermStrethness : s.QuadticTermStrethness_Second;
  const float farthest =
      farthestOfUse(candidates, countToKeep(candidates.size(), s.SelectPercentage), strength);

  // Holds every candidate, even those skipped below, because their labels still count as evidence
  // for the others.
  LabelledPatches others(search.patchLength(), candidates.size());
  std::vector<float> patch(search.patchLength());
  for (size_t i = 0; i < candidates.size(); i++) {
    search.copyPatch(candidates[i], patch.data());
    others.set(i, patch, voting.labelOf(candidates[i]));
  }
  LabelledPatches around =
      stage.first ? LabelledPatches(0, 0) : neighbours(search, point, stage.previous);
  for (size_t i = 0; i < candidates.size(); i++) {
    float &distance = candidates[i].distance;
    // The distance already exceeds the limit without a prior, so the costly comparison with other
    // patches is left out.
    if (distance > farthest) continue;
    search.copyPatch(candidates[i], patch.data());
    const unsigned char label = voting.labelOf(candidates[i]);
    const float populationPrior = others.differingShare(patch, label, s.Sigma, i);
    if (stage.first) {
      distance += strength * populationPrior;
    } else {
      // No patch is excepted here, because the set holds patches of the target and not the
      // candidate. With shares of 0.4 (population) and 0.8 (individual), weight 0.25 and strength
      // 2, the distance grows by (0.3 + 0.2) * 2 = 1.
      const float individualPrior = around.differingShare(patch, label, s.Sigma);
      distance +=
          (populationPrior * (1.0 - stage.weight) + individualPrior * stage.weight) * strength;
    }
  }
}

// For each voxel, returns the difference between the scores of its best and second-best class,
// scaled to the range from 0 to 1.
Volume<float> makeConfidence(const Points &voxels, const std::vector<float> &sums, int classes,
                             const Bytes &mask) {
  auto confidence = Volume<float>::like(mask);
  for (size_t i = 0; i < voxels.size(); i++) {
    const float *own = &sums[i * classes];
    const int best = bestClass(own, classes);
    float next = -1;
    for (int c = 0; c < classes; c++)
      if (c != best) next = std::max(next, own[c]);
    // Scores of 5, 3 and 1 give 2. With several classes, a tie or a voxel without votes gives 0
    // before scaling.
    confidence[voxels[i]] = own[best] - next;
  }
  NormalizeFImg(confidence);
  return confidence;
}

}  // namespace

Bytes JointLabelFusion(const FusionRun &run, const std::vector<int> &subset,
                       const FusionStage &stage) {
  const FusionSettings &s = run.settings;
  const PatchVoting voting = subsetVoting(run, subset, stage.points, stage.first ? 0.05 : 0.1);
  auto weigh = [&](const Ivector3d &point, Candidates &candidates, std::string &log) {
    addPriors(run, stage, voting, point, candidates);
    const std::string missing = keepShare(s.SelectPercentage, point, candidates);
    if (stage.first) log += missing;
    weighBySparseSum(voting.search(), point, s.SparsenessLambda, stage.first ? 0.005f : 1,
                     stage.first ? "" : noCoefficient, candidates, log);
  };
  const bool alone = s.MultipleEstimationRadius == 0;
  // Passing the mask twice also lists voxels with intensity 0, which are not in stage.points but
  // can receive votes from points nearby.
  const Points voxels = alone ? stage.points : listPoints(run.mask, run.mask);
  const std::vector<float> sums = voting.sumVotes(stage.points, weigh, voxels, run.mask);
  puts("Patched based labeling done on each point.");
  Bytes result = labelVoxels(voxels, sums, run.classes, run.mask);
  if (alone) return result;

  puts("majority voting on the multiple estimations");
  const Volume<float> confidence = makeConfidence(voxels, sums, run.classes.count(), run.mask);
  WriteImg("Confidence.img", confidence);
  puts("Sorting...");
  // The negated comparison is also true for NaN, so such voxels get label 0 as well.
  for (size_t i = 0; i < result.size(); i++)
    if (!(confidence.data()[i] > 0)) result.data()[i] = 0;
  return result;
}
