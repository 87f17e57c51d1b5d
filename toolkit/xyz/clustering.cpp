/*
 * Fuzzy c-means with one solver for histograms and feature vectors. Callers fill a Clustering with
 * samples, starting centres, weights and penalties; solve then repeats iterate, which alternates
 * between memberships and centres. For histograms, each grey level is a one-dimensional sample
 * weighted by its bin. The callback of solve runs after each pass and may change the centres
 * before the next one.
 */
#include "toolkit/xyz/clustering.h"

#include <cmath>
#include <cstdlib>

#include "toolkit/xyz/statistics.h"

namespace xyz {

namespace {

struct Clustering {
  // memberships[j][k] is the degree to which sample j belongs to cluster k. After an update, each
  // row adds up to 1.
  FeatureVectors samples, centres, memberships;
  std::vector<float> weights;    // one per sample
  std::vector<float> penalties;  // one per cluster, added to squared distances
};

// Updates the memberships, then the centres. Returns the objective: the weighted sum of squared
// distances.
float iterate(Clustering &problem) {
  const FeatureVectors &samples = problem.samples;
  FeatureVectors &centres = problem.centres, &memberships = problem.memberships;
  const std::vector<float> &weights = problem.weights, &penalties = problem.penalties;
  const size_t dimensions = samples[0].size();
  const auto distance = [&](size_t j, size_t k) {
    return vec_dist2(samples[j].data(), centres[k].data(), int(dimensions));
  };
  for (size_t j = 0; j < samples.size(); j++) {
    float sum = 0;
    for (size_t k = 0; k < centres.size(); k++) {
      const float d = distance(j, k) + penalties[k];
      // A sample that lies exactly on an unpenalised centre gets a large finite value instead of a
      // division by zero.
      memberships[j][k] = d == 0 ? 10000 : 1 / d;
      sum += memberships[j][k];
    }
    // Distances of 1 and 3 give 1 and 0.333, hence memberships of 0.75 and 0.25.
    for (float &membership : memberships[j]) membership /= sum;
  }
  // Memberships count squared, both in the centres and in the objective: 0.75 and 0.25 become
  // 0.5625 and 0.0625.
  const auto share = [&](size_t j, size_t k) { return memberships[j][k] * memberships[j][k]; };
  for (size_t k = 0; k < centres.size(); k++) {
    double total = 0;
    for (size_t j = 0; j < samples.size(); j++) total += share(j, k) * weights[j];
    // A cluster without weight keeps its centre.
    for (size_t l = 0; l < dimensions && total > 0; l++) {
      double sum = 0;
      for (size_t j = 0; j < samples.size(); j++) sum += samples[j][l] * share(j, k) * weights[j];
      centres[k][l] = sum / total;
    }
  }
  // Uses the new centres with the memberships from before the move, and leaves the penalties out.
  double objective = 0;
  for (size_t j = 0; j < samples.size(); j++)
    for (size_t k = 0; k < centres.size(); k++)
      objective += share(j, k) * distance(j, k) * weights[j];
  return objective;
}

// Iterates until the objective settles, at most 30 times. Calls afterIteration(settled) each time.
template <class AfterIteration>
void solve(Clustering &problem, AfterIteration afterIteration) {
  float previous = 0;
  for (int iteration = 0; iteration < 30; iteration++) {
    const float objective = iterate(problem);
    // `previous` is still 0 in the first pass, and the earliest possible stop is after the third.
    const bool settled = iteration > 1 && std::fabs(objective - previous) / previous < 1e-5;
    afterIteration(settled);
    if (settled) return;
    previous = objective;
  }
}

Clustering levelsOf(const float *histogram, int n, int c) {
  Clustering problem;
  for (int j = 0; j < n; j++) problem.samples.push_back({float(j)});
  // Spreads the starting centres evenly: n = 256 and c = 4 give 10, 74, 138 and 202.
  for (int k = 0; k < c; k++) problem.centres.push_back({float(k * (n / c) + 10)});
  problem.memberships.assign(n, std::vector<float>(c));
  problem.weights.assign(histogram, histogram + n);
  problem.penalties.assign(c, 0);
  return problem;
}

signal levels(const FeatureVectors &centres) {
  signal result;
  for (const auto &centre : centres) result.push_back(centre[0]);
  return result;
}

signal sortedCentres(Clustering problem) {
  solve(problem, [&](bool settled) {
    // Sorting between passes ties penalty k to the k-th lowest centre. After the settled pass the
    // order stays as it is, so that the columns of the memberships still match the centres.
    if (!settled) std::sort(problem.centres.begin(), problem.centres.end());
  });
  size_t lastClass = 0;
  for (size_t j = 0; j < problem.samples.size(); j++) {
    const auto &row = problem.memberships[j];
    // The largest membership wins, so penalties shift the boundaries between the classes too.
    const size_t nearest = std::max_element(row.begin(), row.end()) - row.begin();
    if (nearest != lastClass) printf("x = %d\n", int(j));
    lastClass = nearest;
  }
  return levels(problem.centres);
}

}  // namespace

signal fcm(const float *histogram, int n) {
  Clustering problem = levelsOf(histogram, n, 4);
  solve(problem, [](bool) {});
  // Without penalties the order of the clusters does not matter while solving, so one sort at the
  // end is enough to find the lowest centre.
  std::sort(problem.centres.begin(), problem.centres.end());
  problem.centres.erase(problem.centres.begin());
  return levels(problem.centres);
}

signal fcm_center_no(const float *histogram, int n, int c) {
  return sortedCentres(levelsOf(histogram, n, c));
}

signal fcm_center_no_prior(const float *histogram, int n, int c, const float *prior, float lambda) {
  Clustering problem = levelsOf(histogram, n, c);
  // A prior of 1 adds nothing, and a prior of 0 adds the full lambda / n. With lambda = n, a prior
  // of 0.5 adds 0.75 to each squared distance.
  for (int k = 0; k < c; k++) problem.penalties[k] = (1 - prior[k] * prior[k]) * lambda / n;
  return sortedCentres(std::move(problem));
}

void vectorfcm_center_no(const FeatureVectors &X, FeatureVectors &V) {
  Clustering problem;
  problem.samples = X;
  for (size_t k = 0; k < V.size(); k++) {
    const float drawn = X.size() * float(uniform_noise());
    // The limit keeps the index valid if the product reaches X.size(). X must not be empty. A
    // sample can be drawn twice; the two centres then stay identical, as they get the same
    // updates.
    problem.centres.push_back(X[std::min(size_t(drawn), X.size() - 1)]);
  }
  problem.memberships.assign(X.size(), std::vector<float>(V.size()));
  problem.weights.assign(X.size(), 1);
  problem.penalties.assign(V.size(), 0);
  solve(problem, [&](bool) {
    for (const auto &centre : problem.centres) {
      for (float value : centre) printf("%f ", value);
      puts("");
    }
  });
  V = std::move(problem.centres);
}

}  // namespace xyz
