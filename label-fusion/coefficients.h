// Which candidates vote for a point, and how much.
#pragma once

#include "label-fusion/patch_search.h"
#include "label-fusion/sparse_solvers.h"

// exp(-distance / scale). Where the scale is 0, only an exact match counts.
float patchWeight(float distance, float scale);

// Keeps the candidates with the smallest distances, closest first, the earlier of equals. Those
// without a finite distance are never kept.
void keepClosest(Candidates &candidates, int count);

std::vector<double> targetPatch(const PatchSearch &search, const Ivector3d &point);
Dictionary patchesOf(const PatchSearch &search, const Candidates &candidates);

// The weights are the coefficients, or `fallback` when all of those are 0; it says which.
bool useCoefficients(const std::vector<double> &x, float fallback, Candidates &candidates);

// Weighs the candidates by their coefficients in a sparse sum that makes up the point's patch. When
// all are 0, every candidate logs the message and gets the fallback.
void weighBySparseSum(const PatchSearch &search, const Ivector3d &point, float lambda,
                      float fallback, const char *message, Candidates &candidates,
                      std::string &log);
constexpr char noCoefficient[] = "X=0 go majority voting.\n";
