// Selects the candidates that vote for a point and sets their weights.
#pragma once

#include "label-fusion/patch_search.h"
#include "label-fusion/sparse_solvers.h"

// Returns exp(-distance / scale). If the scale is 0, returns 1 for distance 0, and 0 for all
// others.
float patchWeight(float distance, float scale);

// Keeps the `count` candidates with the smallest distances, closest first; ties go to the earlier
// one. Candidates without a finite distance are always removed.
void keepClosest(Candidates &candidates, int count);

std::vector<double> targetPatch(const PatchSearch &search, const Ivector3d &point);
Dictionary patchesOf(const PatchSearch &search, const Candidates &candidates);

// Uses the coefficients x as weights and returns true. If all are 0, sets all weights to `fallback`
// and returns false.
bool useCoefficients(const std::vector<double> &x, float fallback, Candidates &candidates);

// Approximates the target's patch by a sparse sum of the candidates' patches, and uses the
// coefficients as weights. If all coefficients are 0, every weight is `fallback`, and the message
// is logged once per candidate.
void weighBySparseSum(const PatchSearch &search, const Ivector3d &point, float lambda,
                      float fallback, const char *message, Candidates &candidates,
                      std::string &log);
constexpr char noCoefficient[] = "X=0 go majority voting.\n";
