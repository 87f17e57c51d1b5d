// Labels one atlas in a list, using the others, and compares the result with that atlas's own
// labels. Works in several passes; each one uses the labels found by the previous one.
#include <cstdlib>
#include <ctime>

#include "label-fusion/two_stage_fusion.h"
#include "lib/volume/volume_files.h"

Points listPointsToLabel(const Bytes &mask, const Bytes &target) {
  Points points = listPoints(mask, target);
  printf("totally %zu points need to process.\n", points.size());
  return points;
}

// Fuses random subsets of the atlases and returns the majority vote of their results.
Bytes fuseSubsets(const FusionRun &run, const FusionStage &stage) {
  std::vector<Bytes> results;
  for (int c = 1; c <= run.settings.EmsampleTimes; c++) {
    const std::vector<int> subset = drawSubset(run.settings);
    puts("Ensample order is: ");
    printSubset(subset);
    results.push_back(JointLabelFusion(run, subset, stage));
    printf("Ensample case %d  Overall Ratio is %f\n", c, meanDice(run, results.back()));
  }
  return MajorityVoting(pointersTo(results), run.mask);
}

int main(int argc, char **argv) {
  FusionRun run = prepareFusion(argc, argv, PROGRAM_FOLDER);
  const FusionSettings &s = run.settings;
  Points points = listPointsToLabel(run.mask, run.target.image);
  const auto start = std::chrono::steady_clock::now();
  puts("Start to compute.");
  srand(time(nullptr));
  Bytes result = Bytes::like(run.mask);
  for (int k = 0; k < s.TotalIter; k++) {
    if (k > 0) {
      run.mask = EnlargeMask(result, s.DilationRadius);
      points = listPointsToLabel(run.mask, run.target.image);
    }
    const float weight = float(k) / s.TotalIter * 0.5f;
    result = fuseSubsets(run, {points, k == 0, result, weight});
    WriteImg("IntermediateResult-" + std::to_string(k + 1) + ".img", result);
    printf("Iteration %d  Overall Ratio is %f\n", k + 1, meanDice(run, result));
  }
  WriteImg("Entropy.img", Volume<float>::like(result));
  finishFusion(run, result, start);
}
