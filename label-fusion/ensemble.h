// Functions for the methods that fuse random subsets of the selected atlases.
#pragma once

#include "label-fusion/coefficients.h"
#include "label-fusion/fusion_run.h"
#include "label-fusion/patch_votes.h"

// Draws EnsampleAtlasNum of the selected atlases. The best EnsampleBaseNum are always included; the
// others are random.
std::vector<int> drawSubset(const FusionSettings &settings);
void printSubset(const std::vector<int> &subset);

// Sets up patch voting with the atlases of the subset, using their float images. PatchSearchRules
// describes `relaxation`.
PatchVoting subsetVoting(const FusionRun &run, const std::vector<int> &subset, const Points &points,
                         double relaxation);

// Returns how many of a point's candidates to keep: the given fraction, but at least 5 and at most
// 1024. If there are fewer than 5, all are kept.
int countToKeep(int candidates, float SelectPercentage);
// Keeps the closest candidates, as many as countToKeep() returns. If fewer candidates have a finite
// distance, returns a line for the log, otherwise "".
std::string keepShare(float SelectPercentage, const Ivector3d &point, Candidates &candidates);

float meanDice(const FusionRun &run, const Bytes &result);
