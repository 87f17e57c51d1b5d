// Brings atlases into the target's grid by programs that are started for it and meet in numbered
// files.
#pragma once

#include "label-fusion/fusion_run.h"

// Replaces the atlases' volumes, many at a time, in the stages that the settings ask for. After a
// failure the run ends as soon as the programs at work are done.
void registerAtlases(const FusionSettings &settings, const Atlas &target,
                     const std::string &programFolder, std::vector<Atlas> &atlases);
