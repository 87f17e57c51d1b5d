// Approximates each patch of the target by a sparse sum of atlas patches, which then vote for its
// label. Only atlas patches that are similar to the target's patch are used. A patch is preferred
// if similar patches have the same label. In the first stage, these are other atlas patches. Later
// stages also use the target's own patches, with the labels found so far.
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
