/*
 * Prepares and concludes the search by the subject's driving voxels. A sample of them is chosen
 * first, and the model's voxels are numbered in a volume for quick lookup; afterwards the pulls
 * found are merged into one force per model voxel and counted for the log.
 */
#include "registration/engine/subject_forces.h"

namespace {

float percentage(int part, int whole) {
  return whole ? float(part) / whole * 100 : 0;
}

}  // namespace

Volume<int> numbersAtPositions(const std::vector<Fvector3d> &positions, int rows, int columns,
                               int slices) {
  Volume<int> numbers(rows, columns, slices);
  for (size_t i = 0; i < positions.size(); i++)
    if (const int *voxel = nearestVoxel(numbers, positions[i]))
      numbers.data()[voxel - numbers.data()] = i + 1;
  return numbers;
}

int averagePulls(const std::vector<std::vector<Pull>> &pulls, std::vector<Fvector3d> &forces) {
  std::fill(forces.begin(), forces.end(), Fvector3d{});
  std::vector<float> weights(forces.size());
  for (const auto &ofOneVoxel : pulls)
    for (const Pull &pull : ofOneVoxel) {
      // Forces hold weighted sums until the division below. Pulls of 2 and 4 with weights 0.5 and
      // 1.5 add up to 7, and 7 / 2 gives 3.5.
      forces[pull.voxel] = forces[pull.voxel] + pull.force * pull.weight;
      weights[pull.voxel] += pull.weight;
    }
  int pulled = 0;
  for (size_t i = 0; i < forces.size(); i++)
    if (weights[i] > 0) {
      forces[i] = forces[i] / weights[i];
      pulled++;
    }
  return pulled;
}

void printPulls(int matches, int subjectVoxels, int pulled, int modelVoxels) {
  printf("   TotalMatchingPoints=%d (%f)\n", matches, percentage(matches, subjectVoxels));
  printf("   TotalMdlPntMatched=%d (%f)\n", pulled, percentage(pulled, modelVoxels));
}

std::vector<int> spreadSample(int n, int modelVoxels, int most) {
  // For n = 10 and 8 model voxels, 4 are wanted, so the step is 2.5 and the sample is 0, 2, 5, 7.
  const int wanted = std::min({modelVoxels / 2, n, most});
  // If the model has only one driving voxel, only the first subject voxel is used.
  const float step = float(n) / std::max(wanted, 1);
  printf("   StepDesign=%f\n", step);
  std::vector<int> sample;
  if (modelVoxels > 0)
    for (float at = 0; int(at) < n; at += step) sample.push_back(int(at));
  return sample;
}
