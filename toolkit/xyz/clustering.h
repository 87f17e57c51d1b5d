// Fuzzy c-means clustering of histograms and of feature vectors.
#pragma once

#include "toolkit/xyz/volumes.h"

namespace xyz {

// Centres of the grey levels 0 ... n - 1 with these weights, ascending. The first finds four and
// drops the lowest; the others print the levels at which the nearest centre changes.
signal fcm(const float *histogram, int n);
signal fcm_center_no(const float *histogram, int n, int c);
// Clusters with a prior near 0 get fewer levels, by the strength lambda.
signal fcm_center_no_prior(const float *histogram, int n, int c, const float *prior, float lambda);

// Clusters the samples into as many centres as V has, starting from samples drawn with rand().
using FeatureVectors = std::vector<std::vector<float>>;
void vectorfcm_center_no(const FeatureVectors &X, FeatureVectors &V);

}  // namespace xyz
