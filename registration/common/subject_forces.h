// The subject's side of a deformation step: its driving voxels look for model driving voxels near
// them and pull those that fit.
#pragma once

#include <cstdio>

#include "registration/common/matching.h"

struct Pull {
  int voxel;  // of the model's driving voxels
  Fvector3d force;
  float weight;
};

// The choice of a subject voxel that pulls only the model voxel that fits best, the first of
// equals.
class BestPull {
 public:
  explicit BestPull(float degreeToExceed) : threshold_(degreeToExceed) {}

  // Fits that are not better than this change nothing.
  float needed() const { return degree_; }
  void offer(int voxel, const Fvector3d &force, float degree) {
    if (degree <= degree_) return;
    degree_ = degree;
    best_ = {voxel, force, 1};
  }
  std::vector<Pull> pulls() const {
    return degree_ > threshold_ ? std::vector<Pull>{best_} : std::vector<Pull>{};
  }

 private:
  float threshold_, degree_ = 0;
  Pull best_ = {};
};

// The number of each model driving voxel, counted from 1, at the voxel to which the field has moved
// it; 0 elsewhere. Where several meet, the last one stays.
Volume<int> numbersAtPositions(const std::vector<Fvector3d> &positions, int rows, int columns,
                               int slices);

// Sets the force on every model driving voxel to the weighted mean of the pulls on it. The result
// is how many are pulled.
int averagePulls(const std::vector<std::vector<Pull>> &pulls, std::vector<Fvector3d> &forces);

// The same, and prints what share of the subject's and the model's voxels took part.
void meanForces(const std::vector<std::vector<Pull>> &pulls, int subjectVoxels,
                std::vector<Fvector3d> &forces);

// At most 20000 of n subject driving voxels, evenly spread, and not more than half as many as the
// model has.
std::vector<int> spreadSample(int n, int modelVoxels);

template <class Attribute, class Rules>
void SearchTheNearestVertexForEachLandmark_March2003(Registration<Attribute> &run,
                                                     const Rules &rules, float threshold,
                                                     int reach) {
  const auto &model = run.MdlVer;
  const auto &subject = run.ObjVer;
  const Surroundings around = surroundingsOf(2 * reach + 1, rules);
  printf("   nbr num:%d with rad %d <- sampling step=%d\n", int(around.offsets.size()), around.side,
         around.stride);
  const Volume<int> numbers = numbersAtPositions(model.positions, run.field.rows(),
                                                 run.field.columns(), run.field.slices());
  puts("   image setting");
  const std::vector<int> visited = spreadSample(subject.size(), model.size());
  const int increment = std::max(1, reach / 3);
  printf("   incre=%d\n", increment);
  const Candidates candidates = rules.candidates(reach, increment);

  // How well the surroundings of a model driving voxel agree with the subject under a force.
  auto degreeOfFit = [&](const Ivector3d &p, const Fvector3d &force, float needed) {
    auto sample = [&](int i, const Attribute *&modelVoxel, const Attribute *&subjectVoxel) {
      const Ivector3d &o = around.offsets[i * around.stride];
      const int x = p.x + o.x, y = p.y + o.y, z = p.z + o.z;
      modelVoxel = nullptr;
      if (!run.model.contains(z, x, y)) return;
      modelVoxel = &run.model[z][x][y];
      const Fvector3d &u = run.field[z][x][y];
      const float weight = around.weights[i * around.stride];
      subjectVoxel = nearestVoxel(
          run.subject,
          {x + u.x + force.x * weight, y + u.y + force.y * weight, z + u.z + force.z * weight});
    };
    return compare<Attribute>(around, rules, INFINITY, needed, sample).degree;
  };

  std::vector<std::vector<Pull>> pulls(visited.size());
#pragma omp parallel for schedule(dynamic, 16)
  for (size_t v = 0; v < visited.size(); v++) {
    const Ivector3d &s = subject.voxels[visited[v]];
    auto choice = rules.choiceOfPulls(reach, rules.settings.MatchingDegreeOfMdlOnImgEdge);
    for (const Ivector3d &e : candidates.order) {
      const Fvector3d o = candidates[e];
      const int x = s.x + int(o.x), y = s.y + int(o.y), z = s.z + int(o.z);
      if (!numbers.contains(z, x, y) || numbers[z][x][y] == 0) continue;
      const int m = numbers[z][x][y] - 1;
      if (!rules.attracts(model.attributes[m], subject.attributes[visited[v]], threshold)) continue;
      const Fvector3d force = {-o.x, -o.y, -o.z};
      choice.offer(m, force, degreeOfFit(model.voxels[m], force, choice.needed()));
    }
    pulls[v] = choice.pulls();
  }
  meanForces(pulls, subject.size(), run.MdlVer.forces);
}
