// Shared by the methods that fuse random subsets of the selected atlases.
#pragma once

#include "label-fusion/coefficients.h"
#include "label-fusion/fusion_run.h"
#include "label-fusion/patch_votes.h"

// Draws EnsampleAtlasNum of the selected atlases. The best EnsampleBaseNum are always included, the
// others are random.
std::vector<int> drawSubset(const FusionSettings &settings);
void printSubset(const std::vector<int> &subset);

// Patch voting with the subset's atlases, on their float images. `relaxation` as in
// PatchSearchRules.
PatchVoting subsetVoting(const FusionRun &run, const std::vector<int> &subset, const Points &points,
                         double relaxation);

// Number of a point's candidates to keep: the given fraction, but at least 5 and at most 1024.
int countToKeep(int candidates, float SelectPercentage);
// Keeps this number of the closest candidates. Returns a line for the log if fewer have a finite
// distance, otherwise "".
std::string keepShare(float SelectPercentage, const Ivector3d &point, Candidates &candidates);

float meanDice(const FusionRun &run, const Bytes &result);
