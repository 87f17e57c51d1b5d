// Methods that label the target by the atlases' patches, each from all selected atlases at once.
#pragma once

#include "label-fusion/fusion_run.h"

// By the similarity of the patches at the same place.
Bytes LocalWeightedVoting(const FusionRun &run);
// By the similarity of all patches around it.
Bytes NonLocalLabeling(const FusionRun &run);
// By the share of the closest patches in a sparse sum that makes up the target's patch.
Bytes SparseLabeling(const FusionRun &run);
