// Ways to choose among the candidates of a search: the best one, the mean of the good ones and so
// on. needed() is the degree of agreement that the next candidate must exceed; comparisons that
// cannot reach it end early.
#pragma once

#include <cmath>
#include <vector>

#include "registration/engine/matching.h"

// The displacement found for a driving voxel, and how well the neighbourhoods agree once it is
// applied. The degree of a mean of candidates is just above the required minimum, that of a force
// is 10000.
struct Match {
  Fvector3d displacement;
  float degree;
  // For the log only. If a value is `none`, the log repeats the value of the previous voxel.
  int goodEnough;    // number of candidates averaged, or 1 if a good one ended the search
  float similarity;  // the value last set by matches()
  static constexpr int none = -1;
};

// Keeps the best candidate; ties go to the first. A degree above `enough` ends the search.
class BestCandidate {
 public:
  explicit BestCandidate(float enough = INFINITY) : enough_(enough) {}

  float bound() const { return bound_; }
  float needed() const { return match_.degree; }
  bool done() const { return match_.degree > enough_; }
  void offer(const Fvector3d &displacement, const Agreement &agreement) {
    if (agreement.degree <= match_.degree) return;
    match_ = {displacement, agreement.degree, agreement.degree > enough_, Match::none};
    bound_ = agreement.dissimilarity;
  }
  Match match() const { return match_; }

 private:
  const float enough_;
  Match match_ = {{}, 0, 0, Match::none};
  float bound_ = 100000;
};

// (|x| + |y| + |z|) / 3
inline float meanComponent(const Fvector3d &v) {
  return (std::abs(v.x) + std::abs(v.y) + std::abs(v.z)) / 3.0;
}

// The mean of all candidates whose degree is above `leastDegree`. Better matches and shorter
// displacements have more weight. If `onlyBest` is set, the result is the best candidate instead.
class MeanOfCandidates {
 public:
  MeanOfCandidates(int reach, float leastDegree, bool onlyBest = false)
      : reach_(reach), least_(leastDegree), onlyBest_(onlyBest) {}

  float bound() const { return 1 - least_; }
  float needed() const { return least_; }
  bool done() const { return false; }
  void offer(const Fvector3d &d, const Agreement &agreement) {
    if (agreement.degree <= least_) return;
    if (agreement.degree > bestDegree_) {
      bestDegree_ = agreement.degree;
      best_ = d;
    }
    const float weight = agreement.degree * bellCurve(meanComponent(d), reach_);
    sum_ = sum_ + d * weight;
    weights_ += weight;
    goodEnough_++;
  }
  Match match() const {
    if (goodEnough_ == 0) return {{}, 0, 0, Match::none};
    return {onlyBest_ ? best_ : sum_ / weights_, float(least_ + 0.001), goodEnough_, Match::none};
  }

 private:
  const int reach_;
  const float least_;
  const bool onlyBest_;
  float bestDegree_ = 0, weights_ = 0;
  Fvector3d best_ = {}, sum_ = {};
  int goodEnough_ = 0;
};

// The pull of a subject voxel on one of the model's driving voxels.
struct Pull {
  int voxel;  // index of that driving voxel
  Fvector3d force;
  float weight;
};

// A subject voxel pulls only the model voxel that matches best; ties go to the first. A degree
// above `enough` ends the search.
class BestPull {
 public:
  explicit BestPull(float degreeToExceed, float enough = INFINITY)
      : threshold_(degreeToExceed), enough_(enough) {}

  float needed() const { return degree_; }
  bool done() const { return degree_ > enough_; }
  void offer(int voxel, const Fvector3d &force, float degree) {
    if (degree <= degree_) return;
    degree_ = degree;
    best_ = {voxel, force, 1};
  }
  std::vector<Pull> pulls() const {
    return best_.weight > 0 && degree_ > threshold_ ? std::vector<Pull>{best_}
                                                    : std::vector<Pull>{};
  }

 private:
  const float threshold_, enough_;
  float degree_ = 0;
  Pull best_ = {};
};

// A subject voxel pulls every model voxel that matches. Better matches and nearer voxels have more
// weight.
class PullsOnAll {
 public:
  PullsOnAll(int reach, float leastDegree) : reach_(reach), least_(leastDegree) {}

  float needed() const { return least_; }
  bool done() const { return false; }
  void offer(int voxel, const Fvector3d &force, float degree) {
    if (degree <= least_) return;
    pulls_.push_back({voxel, force, degree * bellCurve(meanComponent(force), reach_)});
  }
  std::vector<Pull> pulls() const { return pulls_; }

 private:
  const int reach_;
  const float least_;
  std::vector<Pull> pulls_;
};
