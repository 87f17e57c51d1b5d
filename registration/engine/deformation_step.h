// One iteration of an attribute-based registration: every third driving voxel of the model finds a
// displacement and draws the field around it along; then the field is held near an affine map and
// smoothed.
//
// Programs differ in their rules. A rules type derives from MatchingRules, states what it does
// otherwise and adds its MatchingSettings as `settings`; its small functions end up inside the
// loops.
#pragma once

#include <cstdio>
#include <numeric>

#include "libfield/field_files.h"
#include "libfield/ordered_pipeline.h"
#include "libvolume/alignment.h"
#include "libvolume/vector_geometry.h"
#include "registration/engine/local_field.h"
#include "registration/engine/similarity.h"
#include "registration/engine/subject_forces.h"

// What a driving voxel does: the displacement found, how well it fits, and whatever else the
// program reports about its last search.
struct Match {
  Fvector3d displacement;
  float degree;
  int remark;
  static constexpr int none = -1;  // after a force: the last search's remark stands
};

// The displacement that fits best, the first of equals.
class BestCandidate {
 public:
  float bound() const { return bound_; }
  float needed() const { return match_.degree; }
  void offer(const Fvector3d &displacement, const Agreement &agreement) {
    if (agreement.degree <= match_.degree) return;
    match_ = {displacement, agreement.degree, 0};
    bound_ = agreement.dissimilarity;
  }
  Match match() const { return match_; }

 private:
  Match match_ = {};
  float bound_ = 100000;
};

struct MatchingSettings {
  float Deform_RATE = 0.025f;
  float smoothFactor = 0.01f;
  float MatchingDegreeOfMdlOnImgEdge = 0.1f;
  bool UsingForcesFromObject = true;
};

// A force grows by half in the course of a run.
Fvector3d scaledForce(const Fvector3d &force, float ratio);

struct MatchingRules {
  // The least similarity between a driving voxel and a subject voxel, given the ratio of
  // iterations.
  float threshold(float ratio) const { return (1 - ratio) * 0.8 + 0.001; }
  // Until when the subject's forces are computed, and until when they are used.
  bool computesForces(float ratio) const { return ratio <= 0.85; }
  bool usesForces(float ratio) const { return ratio <= 0.85; }

  VoxelProportions proportions() const { return {}; }
  float distance(const Ivector3d &o) const {
    return (std::abs(o.x) + std::abs(o.y) + std::abs(o.z)) / 3.0;
  }
  float weight(float distance, int sigma) const { return GuassianWeight(distance, sigma); }
  Candidates candidates(int reach, int increment) const {
    return candidatesByShell(reach, increment);
  }

  BestCandidate choiceOfCandidates(int, float) const { return {}; }
  BestPull choiceOfPulls(int, float leastDegree) const { return BestPull(leastDegree); }

  // Whether a pair of voxels is compared at all, and whether it counts 1.2 times.
  template <class Attribute>
  bool comparable(const Attribute &, const Attribute &) const {
    return true;
  }
  template <class Attribute>
  bool countsMore(const Attribute &model) const {
    return model.Edge != 0;
  }

  // The displacement by a force, which was found before this step moved the voxel from `start`.
  Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                const Fvector3d &now, float ratio, int reach) const;

  // The share that the field keeps of its difference from the affine map, before division by 1.2.
  float localShare(float) const { return 1; }

  void printPhase() const {}
  void printSubvolume() const {
    puts("total 68921 in the search area!\nSubvolume num:41 with rad 68921");
  }
  void printDegree(int voxel, const Match &match) const {
    printf("s=%d  MaxDegree=%f\n", voxel, match.degree);
  }
  void printUpdate(int voxels, int voxel, const Match &match) const {
    const Fvector3d &d = match.displacement;
    printf("%d->   OL(%d)=%f: (%f,%f,%f)\n", voxels, voxel, match.degree, d.x, d.y, d.z);
  }
  void printSurroundings(const Surroundings &around) const {
    printf("            Current Sigma =%f  volNum=%d\n", float(around.side),
           int(around.offsets.size()));
  }
};

// The visit of driving voxels: everything that one thread needs for it.
template <class Attribute, class Rules>
class Visitor {
 public:
  Visitor(Registration<Attribute> &run, const Rules &rules, const Surroundings &around,
          const Candidates &candidates, float threshold, int reach)
      : run_(run),
        rules_(rules),
        around_(around),
        candidates_(candidates),
        threshold_(threshold),
        reach_(reach),
        local_(around),
        models_(around.samples.size()),
        targets_(around.samples.size() * 3 * candidates.steps.size()) {}

  Match visit(int i) {
    const Ivector3d &p = run_.MdlVer.voxels[i];
    const float ratio = run_.ratio_iteration;
    const Fvector3d &force = run_.MdlVer.forces[i];
    Match match;
    if (Fvector3dmag(force) == 0 || !rules_.usesForces(ratio))
      match = search(i);
    else
      match = {rules_.displacementByForce(force, run_.startField[p.z][p.x][p.y],
                                          run_.field[p.z][p.x][p.y], ratio, reach_),
               10000, Match::none};
    if (match.degree > rules_.settings.MatchingDegreeOfMdlOnImgEdge) {
      const float rate = rules_.settings.Deform_RATE + float(0.005 * ratio);
      local_.load(run_.field, p);
      local_.update(run_.field, match.displacement, rate, rules_.settings.smoothFactor);
      local_.store(run_.field);
    }
    return match;
  }

 private:
  Match search(int i) {
    const Ivector3d &p = run_.MdlVer.voxels[i];
    const Attribute &driving = run_.MdlVer.attributes[i];
    const Attribute *subject = run_.subject.data();
    auto choice = rules_.choiceOfCandidates(reach_, run_.ratio_iteration);
    int prepared = prepareSamples(p, 0, 1);
    for (const Ivector3d &e : candidates_.order) {
      // The first sample is the driving voxel itself.
      const ptrdiff_t centre = target(0, e);
      if (centre < 0 || !rules_.matches(driving, subject[centre], threshold_)) continue;
      if (prepared == 1) prepared = prepareSamples(p, 1, models_.size());
      auto sample = [&](int s, const Attribute *&modelVoxel, const Attribute *&subjectVoxel) {
        modelVoxel = models_[s];
        const ptrdiff_t at = target(s, e);
        subjectVoxel = at < 0 ? nullptr : subject + at;
      };
      choice.offer(candidates_[e],
                   compare<Attribute>(around_, rules_, choice.bound(), choice.needed(), sample));
    }
    return choice.match();
  }

  // A sample's voxel moves along each axis on its own: for every step of the candidates the place
  // where it arrives is worked out once, as its share of an index into the subject's data.
  int prepareSamples(const Ivector3d &p, int from, int to) {
    const int rows = run_.subject.rows(), columns = run_.subject.columns();
    for (int s = from; s < to; s++) {
      const Sample &sample = around_.samples[s];
      const Ivector3d &o = sample.offset;
      const bool inside = run_.model.contains(p.z + o.z, p.x + o.x, p.y + o.y);
      models_[s] = inside ? &run_.model[p.z][p.x][p.y] + sample.place : nullptr;
      if (!inside) continue;
      const Fvector3d q = toFloat(p) + sample.shift + (&run_.field[p.z][p.x][p.y])[sample.place];
      ptrdiff_t *places = &targets_[s * 3 * candidates_.steps.size()];
      for (float step : candidates_.steps) {
        *places++ = place(q.x + step * sample.weight, rows, columns);
        *places++ = place(q.y + step * sample.weight, columns, 1);
        *places++ =
            place(q.z + step * sample.weight, run_.subject.slices(), ptrdiff_t(rows) * columns);
      }
    }
    return to;
  }

  static ptrdiff_t place(float coordinate, int n, ptrdiff_t stride) {
    const int index = nearestIndex(coordinate, n);
    return index < 0 ? outside : index * stride;
  }

  // Below 0 when the sample arrives outside the volume.
  ptrdiff_t target(int sample, const Ivector3d &e) const {
    const ptrdiff_t *places = &targets_[sample * 3 * candidates_.steps.size()];
    return places[3 * e.x] + places[3 * e.y + 1] + places[3 * e.z + 2];
  }
  static constexpr ptrdiff_t outside = PTRDIFF_MIN / 4;

  Registration<Attribute> &run_;
  const Rules &rules_;
  const Surroundings &around_;
  const Candidates &candidates_;
  const float threshold_;
  const int reach_;
  LocalField local_;
  std::vector<const Attribute *> models_;  // of each sample; null outside the volume
  std::vector<ptrdiff_t> targets_;
};

// Visits n driving voxels whose list numbers ascend, with the effect of one after the other.
template <class Attribute, class MakeVisitor>
void visitInOrder(const Registration<Attribute> &run, const int *voxels, int n, int reach,
                  MakeVisitor makeVisitor, Match *matches) {
  // Where each row's driving voxels begin among them.
  const int rows = run.field.rows(), slices = run.field.slices();
  std::vector<int> starts(size_t(slices) * rows + 1);
  for (int v = 0; v < n; v++) {
    const Ivector3d &p = run.MdlVer.voxels[voxels[v]];
    starts[size_t(p.z) * rows + p.x + 1]++;
  }
  std::partial_sum(starts.begin(), starts.end(), starts.begin());

  // A visit changes vectors up to `reach` away and reads those one voxel further.
  orderedPipeline(slices, rows, 2 * reach + 1, [&] {
    return [&, visitor = makeVisitor()](int slice, int row) mutable {
      const size_t at = size_t(slice) * rows + row;
      for (int v = starts[at]; v < starts[at + 1]; v++) matches[v] = visitor.visit(voxels[v]);
    };
  });
}

// Lets every third driving voxel draw the field along, beginning where the last call ended.
template <class Attribute, class Rules>
void visitDrivingVoxels(Registration<Attribute> &run, const Rules &rules,
                        const Surroundings &around, const Candidates &candidates, float threshold,
                        int reach) {
  const int n = run.MdlVer.size();
  std::vector<int> visited;
  for (int k = 0; k < n; k += 3) visited.push_back((run.Start_Search_Point + k) % n);
  if (visited.empty()) return;
  run.Start_Search_Point = visited.back();

  std::vector<Match> matches(visited.size());
  auto makeVisitor = [&] {
    return Visitor<Attribute, Rules>(run, rules, around, candidates, threshold, reach);
  };
  // The numbers ascend up to the end of the list, and once more from its beginning.
  const int wrap = std::is_sorted_until(visited.begin(), visited.end()) - visited.begin();
  visitInOrder(run, &visited[0], wrap, around.side / 2, makeVisitor, &matches[0]);
  visitInOrder(run, &visited[0] + wrap, visited.size() - wrap, around.side / 2, makeVisitor,
               &matches[0] + wrap);

  int remark = 0;
  for (size_t v = 0; v < visited.size(); v++) {
    const int i = visited[v];
    Match &match = matches[v];
    if (match.remark == Match::none) match.remark = remark;
    remark = match.remark;
    if (i % 100 != 0) continue;
    printf("\ns=%d  Last_searched_point= %d", i, i);
    printf("percent finished = %f\n", float(v + 1) / n);
    rules.printDegree(i, match);
    if (match.degree <= rules.settings.MatchingDegreeOfMdlOnImgEdge) continue;
    rules.printUpdate(n, i, match);
    rules.printSurroundings(around);
  }
}

// Holds the field near an affine map of where it led at the start: it keeps a share of its
// difference from that map.
void pullTowardsAffineMap(Volume<Fvector3d> &field, const Volume<Fvector3d> &startField,
                          const DenseMatrix &map, float share);

template <class Attribute, class Rules>
void AffinDeform3D(Registration<Attribute> &run, const Rules &rules, int resolution) {
  if (run.startField.size() == 0) run.startField = Volume<Fvector3d>::like(run.field);
  std::copy(run.field.begin(), run.field.end(), run.startField.begin());
  const std::vector<Fvector3d> startPositions = run.MdlVer.positions;
  const float ratio = run.ratio_iteration;

  const int shift = std::max(1, resolution / 2);
  printf("Shift=%d\n", shift);
  rules.printPhase();
  const float threshold = rules.threshold(ratio);
  printf("SMR_THR=%f\n", threshold);
  printf("before ObjVer_Num=%d\n", run.ObjVer.size());
  if (rules.settings.UsingForcesFromObject && rules.computesForces(ratio))
    SearchTheNearestVertexForEachLandmark_March2003(run, rules, threshold, shift + 1);

  const int increment = std::max(1, shift / 3);
  const Surroundings around = surroundingsOf(2 * shift + 3, rules, run.field);
  printf("nbr num:%d with rad %d\n", around.side, int(around.offsets.size()));
  rules.printSubvolume();
  printf("incre=%d  max=%d   searched Num=%d    t=%d\n", increment, shift + 1, run.MdlVer.size(),
         std::min(resolution / 10, 2));
  const Candidates candidates = rules.candidates(shift, increment);
  visitDrivingVoxels(run, rules, around, candidates, threshold, shift);

  run.updatePositions();
  AffineFit fit;
  for (int i = 0; i < run.MdlVer.size(); i++) fit.add(startPositions[i], run.MdlVer.positions[i]);
  run.Transform = fit.map();
  Mat_Print(run.Transform);
  pullTowardsAffineMap(run.field, run.startField, run.Transform, rules.localShare(ratio));

  rules.smoothAfterStep(run);
  run.updatePositions();
  rules.correctPositions(run);
}
