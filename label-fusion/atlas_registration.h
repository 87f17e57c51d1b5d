// Registers atlases to the target by calling external programs.
#pragma once

#include "label-fusion/fusion_run.h"

// Replaces the atlases' volumes by registered ones, for several atlases in parallel. The settings
// select the linear and the deformable stage. After a failure, the program ends as soon as all
// external programs have finished.
void registerAtlases(const FusionSettings &settings, const Atlas &target,
                     const std::string &programFolder, std::vector<Atlas> &atlases);
