// Labels by sparse sums of those patches of the atlases that are close to the target's and agree
// with what resembles them: at first with the other patches, later with the labels so far.
#pragma once

#include "label-fusion/ensemble.h"

struct FusionStage {
  const Points &points;  // those of the voxels to label where the target has grey values
  bool first;
  // In later stages: the labels so far, and how much they count against the other patches.
  const Bytes &previous;
  float weight;
};

Bytes JointLabelFusion(const FusionRun &run, const std::vector<int> &subset,
                       const FusionStage &stage);
