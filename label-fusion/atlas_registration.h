// Brings atlases into the target's grid by programs that are started for it and meet in numbered
// files of the working folder.
#pragma once

#include "label-fusion/fusion_run.h"

// Both stages replace the atlases' volumes, many at a time. After a failure the run ends as soon as
// the programs at work are done.
void registerLinearly(const Atlas &target, std::vector<Atlas> &atlases);
// Needs the affine files that the linear stage has left.
void registerDeformably(const FusionSettings &settings, const Atlas &target,
                        const std::string &programFolder, std::vector<Atlas> &atlases);
