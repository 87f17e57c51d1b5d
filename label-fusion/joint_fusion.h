// Labels the target by a joint sparse sum of the atlases' patches, in which patches that differ
// from the target alike, or disagree with the labels so far, hold each other down.
#pragma once

#include "label-fusion/fusion_run.h"

// Repeats it for random subsets of the atlases and takes the majority. The target's own labels tell
// when further iterations no longer help.
Bytes EnsampleJointPBL(const FusionRun &run);
