// Approximates each patch of the target by a sparse sum of atlas patches, which then vote for its
// label. Only patches that are close to the target's are used, and those whose labels agree with
// the labels of similar patches are preferred. In the first stage, these are other atlas patches.
// Later stages also compare with the target's own patches and the labels found so far.
#pragma once

#include "label-fusion/ensemble.h"

struct FusionStage {
  const Points &points;  // voxels to label, except those with intensity 0 in the target
  bool first;
  // For later stages: the labels found so far, and their weight (0 to 1). The atlas patches have
  // the remaining weight.
  const Bytes &previous;
  float weight;
};

Bytes JointLabelFusion(const FusionRun &run, const std::vector<int> &subset,
                       const FusionStage &stage);
