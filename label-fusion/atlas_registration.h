// Registers atlases to the target by calling external programs.
#pragma once

#include "label-fusion/fusion_run.h"

// Registers the atlases to the target, several at a time, and replaces their images and labels by
// the results. The settings say whether there is a linear stage, and a deformable one after it.
// After a failure, the program ends as soon as all external programs have finished.
void registerAtlases(const FusionSettings &settings, const Atlas &target,
                     const std::string &programFolder, std::vector<Atlas> &atlases);
