// Approximates each patch of the target by a sparse sum of atlas patches, which then vote for its
// label. Pairs of patches get less weight if they differ from the target in the same way, or if
// their labels differ from those found so far.
#pragma once

#include "label-fusion/fusion_run.h"

// Labels the target with several random subsets of the atlases, and returns the majority vote of
// the results. For each subset, the fusion is repeated until the overlap with the target's own
// labels no longer increases, but at most TotalIter times.
Bytes EnsampleJointPBL(const FusionRun &run);
