// What the fusions of random subsets of the selected atlases have in common.
#pragma once

#include "label-fusion/coefficients.h"
#include "label-fusion/fusion_run.h"
#include "label-fusion/patch_votes.h"

// The best atlases, which belong to every subset, and others at random.
std::vector<int> drawSubset(const FusionSettings &settings);
void printSubset(const std::vector<int> &subset);

// Votes of the subset's atlases by their float images.
PatchVoting subsetVoting(const FusionRun &run, const std::vector<int> &subset, const Points &points,
                         double relaxation);

// How many of a point's candidates are to be kept.
int countToKeep(int candidates, float SelectPercentage);
// Keeps the closest. When distances that are not finite leave too few, it returns a line about it.
std::string keepShare(float SelectPercentage, const Ivector3d &point, Candidates &candidates);

float meanDice(const FusionRun &run, const Bytes &result);
