// Fuzzy c-means clustering of histograms and of feature vectors.
#pragma once

#include "toolkit/xyz/volumes.h"

namespace xyz {

// Cluster the grey levels 0 ... n - 1, weighted by the histogram, and return the centres in
// ascending order. fcm finds four clusters and drops the lowest centre. The others find c clusters
// and print the levels at which the nearest cluster changes.
signal fcm(const float *histogram, int n);
signal fcm_center_no(const float *histogram, int n, int c);
// Clusters with a low prior get fewer levels; lambda is the strength of this effect.
signal fcm_center_no_prior(const float *histogram, int n, int c, const float *prior, float lambda);

// Divides the samples X into V.size() clusters, and stores the centres of the clusters in V. The
// initial centres are samples chosen with rand().
using FeatureVectors = std::vector<std::vector<float>>;
void vectorfcm_center_no(const FeatureVectors &X, FeatureVectors &V);

}  // namespace xyz
