// Methods that label the target by comparing its patches with those of all selected atlases.
#pragma once

#include "label-fusion/fusion_run.h"

// Each atlas votes for its own label at the same position, weighted by the similarity of the
// patches there.
Bytes LocalWeightedVoting(const FusionRun &run);
// All atlas patches near the position vote, weighted by their similarity to the target's patch.
Bytes NonLocalLabeling(const FusionRun &run);
// Approximates the target's patch by a sparse sum of the most similar atlas patches. The
// coefficients are the weights of their votes.
Bytes SparseLabeling(const FusionRun &run);
