// One iteration of a registration. Every third driving voxel of the model searches for a
// displacement, which is applied to the field around the voxel. Then the field is pulled towards an
// affine map and smoothed.
//
// AffinDeform3D does this for a pair of volumes. Sequence registrations call the same functions for
// all their frames.
#pragma once

#include <cstdio>
#include <numeric>

#include "lib/field/field_files.h"
#include "lib/numeric/alignment.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/program/ordered_pipeline.h"
#include "registration/engine/displacement_search.h"
#include "registration/engine/local_field.h"
#include "registration/engine/subject_forces.h"

// A visit searches for the displacement of one driving voxel and applies it to the field. Each
// thread needs its own visitor.
template <class Attribute, class Rules>
class Visitor {
 public:
  Visitor(Frame<Attribute> &frame, const SearchPlan<Rules> &plan)
      : frame_(frame), plan_(plan), search_(plan), local_(plan.around) {}

  Match visit(int i) {
    const Ivector3d &p = frame_.MdlVer.voxels[i];
    const Match match = findMatch(i, p);
    const MatchingSettings &settings = plan_.rules.settings;
    if (match.degree > settings.MatchingDegreeOfMdlOnImgEdge) {
      const float rate = settings.Deform_RATE + float(0.005 * plan_.ratio),
                  smoothFactor = settings.smoothFactor;
      const float *weights = plan_.around.weights.data();
      const Lanes d = toLanes(match.displacement);
      local_.load(frame_.field, p);
      local_.update(frame_.field, [=](size_t n, Lanes toMean) {
        return rate * (d * weights[n] + toMean * smoothFactor);
      });
      local_.store(frame_.field);
    }
    return match;
  }

 private:
  Match findMatch(int i, const Ivector3d &p) {
    const Fvector3d *field = &frame_.field[p];
    const Fvector3d &force = frame_.MdlVer.forces[i];
    if (Fvector3dmag(force) != 0 && plan_.rules.usesForces(plan_.ratio))
      return {plan_.rules.displacementByForce(force, frame_.startField[p], *field, plan_.ratio,
                                              plan_.reach),
              10000, Match::none, Match::none};
    const Fvector3d centre = toFloat(p);
    auto now = [&](const Sample &s) { return centre + s.shift + field[s.place]; };
    return search_(frame_.model, p, frame_.MdlVer.attributes[i], frame_.subject, centre + *field,
                   now);
  }

  Frame<Attribute> &frame_;
  const SearchPlan<Rules> plan_;
  DisplacementSearch<Attribute, Rules> search_;
  LocalField local_;
};

// Visits driving voxels in parallel, with the same result as visiting them one by one. `voxels`
// holds their numbers in ascending order.
template <class Attribute, class Rules>
void visitAscending(const Frames<Attribute> &frames, const SearchPlan<Rules> &plan,
                    const std::vector<int> &voxels, Match *matches) {
  // `starts` holds, for each row of the volumes, the index in `numbers` of its first driving voxel.
  const int rows = frames[0]->field.rows(), slices = frames[0]->field.slices();
  const auto ofFrames = splitByFrame(voxels, frames, &Frame<Attribute>::MdlVer);
  std::vector<int> starts(frames.size() * slices * rows + 1), numbers;
  const auto place = [=](size_t frame, int slice, int row) {
    return (frame * slices + slice) * rows + row;
  };
  for (size_t t = 0; t < frames.size(); t++)
    for (int number : ofFrames[t]) {
      const Ivector3d &p = frames[t]->MdlVer.voxels[number];
      starts[place(t, p.z, p.x) + 1]++;
      numbers.push_back(number);
    }
  std::partial_sum(starts.begin(), starts.end(), starts.begin());

  // A visit changes vectors up to side / 2 voxels away, and reads vectors up to one voxel beyond
  // those.
  orderedPipelines(frames.size(), slices, rows, plan.around.side / 2 * 2 + 1, [&] {
    std::vector<Visitor<Attribute, Rules>> visitors;
    for (Frame<Attribute> *frame : frames) visitors.emplace_back(*frame, plan);
    return [&, visitors = std::move(visitors)](int frame, int slice, int row) mutable {
      const size_t at = place(frame, slice, row);
      for (int v = starts[at]; v < starts[at + 1]; v++)
        matches[v] = visitors[frame].visit(numbers[v]);
    };
  });
}

// Like visitAscending, but the numbers may wrap around once, from the highest to the lowest.
template <class Attribute, class Rules>
std::vector<Match> visitInOrder(const Frames<Attribute> &frames, const SearchPlan<Rules> &plan,
                                const std::vector<int> &voxels) {
  std::vector<Match> matches(voxels.size());
  const auto wrap = std::is_sorted_until(voxels.begin(), voxels.end());
  visitAscending(frames, plan, {voxels.begin(), wrap}, matches.data());
  visitAscending(frames, plan, {wrap, voxels.end()}, matches.data() + (wrap - voxels.begin()));
  return matches;
}

// Returns the numbers of the driving voxels to visit: every third one of n, in cyclic order,
// starting with the last one of the previous call.
std::vector<int> voxelsToVisit(int n, int &Start_Search_Point);

// Prints the results for those visited driving voxels whose number is a multiple of 100.
template <class Rules>
void reportVisits(const Rules &rules, const Surroundings &around, int n,
                  const std::vector<int> &visited, std::vector<Match> matches) {
  int goodEnough = 0;
  float similarity = 0;
  for (size_t v = 0; v < visited.size(); v++) {
    const int i = visited[v];
    Match &match = matches[v];
    if (match.goodEnough == Match::none) match.goodEnough = goodEnough;
    if (match.similarity == Match::none) match.similarity = similarity;
    goodEnough = match.goodEnough;
    similarity = match.similarity;
    if (i % 100 != 0) continue;
    printf("\ns=%d  Last_searched_point= %d", i, i);
    printf("percent finished = %f\n", float(v + 1) / n);
    rules.printDegree(i, match);
    if (match.degree <= rules.settings.MatchingDegreeOfMdlOnImgEdge) continue;
    rules.printUpdate(n, i, match);
    rules.printSurroundings(around);
  }
}

template <class Attribute, class Rules>
void visitDrivingVoxels(const Frames<Attribute> &frames, const SearchPlan<Rules> &plan,
                        int &Start_Search_Point) {
  const int n = countVoxels(frames, &Frame<Attribute>::MdlVer);
  const std::vector<int> visited = voxelsToVisit(n, Start_Search_Point);
  reportVisits(plan.rules, plan.around, n, visited, visitInOrder(frames, plan, visited));
}

// Returns the affine map that best fits the movement of the points. Ends the program if the points
// are coplanar (in two dimensions: collinear), because the map would consist of rounding errors.
DenseMatrix affineMovement(const std::vector<Fvector3d> &from, const std::vector<Fvector3d> &to,
                           int dimensions = 3);

// Pulls the field towards the composition of `startField` and `map`. The fraction share / divisor
// of the difference remains.
void pullTowardsAffineMap(Volume<Fvector3d> &field, const Volume<Fvector3d> &startField,
                          const DenseMatrix &map, float share, double divisor = 1.2);

template <class Attribute, class Rules>
void AffinDeform3D(Registration<Attribute> &run, const Rules &rules, int resolution) {
  const Frames<Attribute> frames = {&run};
  run.keepField();
  const std::vector<Fvector3d> startPositions = run.MdlVer.positions;
  const float ratio = run.ratio_iteration;

  const int shift = std::max(1, resolution / 2);
  printf("Shift=%d\n", shift);
  rules.printPhase();
  const float threshold = rules.threshold(ratio);
  printf("SMR_THR=%f\n", threshold);
  printf("before ObjVer_Num=%d\n", run.ObjVer.size());
  if (rules.settings.UsingForcesFromObject && rules.computesForces(ratio))
    SearchTheNearestVertexForEachLandmark_March2003(frames, rules, threshold, shift + 1);

  const int increment = std::max(1, shift / 3);
  const Surroundings around = surroundingsOf(2 * shift + 3, rules, run.field, rules.proportions);
  printf("nbr num:%d with rad %d\n", around.side, int(around.offsets.size()));
  rules.printSubvolume();
  rules.printSearch(increment, shift, run.MdlVer.size(), resolution);
  const Candidates candidates = rules.candidates(shift, increment);
  visitDrivingVoxels(frames, SearchPlan<Rules>{rules, around, candidates, threshold, shift, ratio},
                     run.Start_Search_Point);

  run.updatePositions();
  run.Transform = affineMovement(startPositions, run.MdlVer.positions, rules.dimensions);
  Mat_Print(run.Transform);
  pullTowardsAffineMap(run.field, run.startField, run.Transform, rules.localShare(ratio),
                       rules.localDivisor);

  rules.smoothAfterStep(run);
  run.updatePositions();
  rules.correctPositions(run);
}
