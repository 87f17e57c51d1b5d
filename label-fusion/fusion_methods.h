// Methods that label the target by comparing its patches with those of all selected atlases.
#pragma once

#include "label-fusion/fusion_run.h"

// Each atlas votes for its own label at the same position, weighted by the similarity of the
// patches there.
Bytes LocalWeightedVoting(const FusionRun &run);
// Every atlas patch near the position votes, unless its similarity to the target's patch is below
// NCC_Threshold. More similar patches have more weight.
Bytes NonLocalLabeling(const FusionRun &run);
// Approximates the target's patch by a sparse sum of the most similar atlas patches. The
// coefficients are the weights of their votes.
Bytes SparseLabeling(const FusionRun &run);
