// Methods that label the target by comparing patches with those of all selected atlases.
#pragma once

#include "label-fusion/fusion_run.h"

// Votes are weighted by the similarity of the patches at the same position.
Bytes LocalWeightedVoting(const FusionRun &run);
// All patches near the position vote, weighted by their similarity.
Bytes NonLocalLabeling(const FusionRun &run);
// The target's patch is approximated by a sparse sum of the closest patches, whose coefficients are
// the weights of their votes.
Bytes SparseLabeling(const FusionRun &run);
