// The two passes of the joint registration. In the forward pass, the driving voxels of the first
// frame search for matches in every other frame. In the backward pass, the driving voxels of the
// other frames search among those driving voxels of the first frame that the field has moved near
// them.
#pragma once

#include "registration/intensity-series/frame_matching.h"

struct JointMatching : SeriesProgram {
  void printSelection(int ofFirst, int) const override {
    printf("\n\n *** total focus points in the 1st image: %d ***\n\n", ofFirst);
  }
  float agreement(const IntensityAttribute &a, const IntensityAttribute &b) const override {
    return seriesSimilarity(a, b);
  }
  bool matches(const IntensityAttribute &a, const IntensityAttribute &b, float threshold,
               float &) const override {
    return sameEdgeClass(a, b) && similarEdges(a, b, threshold) && agreement(a, b) > threshold;
  }
  void printFound(int number, const Visit &visit) const {
    printf("s=%d  MaxDegree=%f  dfm=%f\n", number, visit.match.degree,
           Fvector3dmag(visit.match.displacement));
  }
};

// Maps each voxel of a frame back to the first frame's driving voxel that the field moves onto it.
class InverseMap {
 public:
  InverseMap(const Series &series, int frame);

  // Returns null if the field moves no driving voxel onto this voxel.
  const Ivector3d *operator()(const Ivector3d &voxel) const {
    if (!VerticesImg_.contains(voxel)) return nullptr;
    const Ivector3d &found = VerticesImg_[voxel];
    return found.x < 0 ? nullptr : &found;
  }
  // The largest distance, in rows, between a voxel and its driving voxel.
  int reach() const { return reach_; }

 private:
  Volume<Ivector3d> VerticesImg_;
  int reach_ = 0;
};

template <class Rules>
class BackwardMatcher {
 public:
  BackwardMatcher(Series &series, const SearchPlan<Rules> &plan, const InverseMap &inverse,
                  int frame)
      : series_(series), plan_(plan), inverse_(inverse), frame_(frame), local_(plan.around) {}

  void operator()(const Ivector3d &voxel, std::vector<Visit> &visits) {
    const Volume<IntensityAttribute> &first = series_.attributes[0],
                                     &frame = series_.attributes[frame_];
    if (!plan_.rules.MdlThreshold(frame[voxel])) return;
    BestCandidate choice;
    Ivector3d moved = voxel;
    for (const Ivector3d &e : plan_.candidates.order) {
      const Fvector3d shift = plan_.candidates[e];
      const Ivector3d from = {voxel.x + int(shift.x), voxel.y + int(shift.y),
                              voxel.z + int(shift.z)};
      const Ivector3d *const driving = inverse_(from);
      float similarity;
      if (!driving ||
          !plan_.rules.matches(first[*driving], frame[from], plan_.threshold, similarity))
        continue;
      const Fvector3d back = Fvector3d{} - shift;
      const float before = choice.needed();
      choice.offer(back, agreementAfter(*driving, back, choice));
      if (choice.needed() > before) moved = *driving;
    }
    const Match match = choice.match();
    visits.push_back({voxel, frame_, 0, true, match});
    if (match.degree > plan_.rules.settings.MatchingDegreeOfMdlOnImgEdge &&
        Fvector3dmag(match.displacement) != 0)
      pushSurroundings(series_.fields[frame_], moved, match.displacement, plan_, local_);
  }

 private:
  // How well the neighbourhood of voxel p of the first frame agrees with this frame after a further
  // displacement.
  Agreement agreementAfter(const Ivector3d &p, const Fvector3d &shift,
                           const BestCandidate &choice) const {
    const Volume<IntensityAttribute> &first = series_.attributes[0],
                                     &frame = series_.attributes[frame_];
    const IntensityAttribute *const model = &first[p];
    const Fvector3d *const field = &series_.fields[frame_][p];
    const Fvector3d centre = toFloat(p);
    return compare<IntensityAttribute>(
        plan_.around, plan_.rules, choice.bound(), choice.needed(),
        [&](int s, const IntensityAttribute *&modelVoxel, const IntensityAttribute *&frameVoxel) {
          const Sample &sample = plan_.around.samples[s];
          const Ivector3d &o = sample.offset;
          modelVoxel = first.contains(p + o) ? model + sample.place : nullptr;
          if (modelVoxel)
            frameVoxel = nearestVoxel(
                frame, centre + sample.shift + field[sample.place] + shift * sample.weight);
        });
  }

  Series &series_;
  const SearchPlan<Rules> plan_;
  const InverseMap &inverse_;
  const int frame_;
  LocalField local_;
};

// Pulls a frame's field towards the affine map that best fits the movement of the first frame's
// driving voxels.
void pullTowardsAffineMap(Series &series, int frame, const Volume<Fvector3d> &startField);

// One pass over all frames. move(plan, frame) changes the field of a frame and returns its visits.
// If `affine` is set, the field is then pulled towards an affine map.
template <class Rules, class Move>
void jointPass(const Rules &rules, Series &series, int resolution, const char *name, Move move,
               bool affine = true) {
  const char *const stars = "***********************************************************";
  printf("\n%s\n%s ... \n%s\n", stars, name, stars);
  const StepPlan<Rules> plan(rules, series, resolution);
  int number = 0;
  for (int t = 1; t < series.frames(); t++) {
    const Volume<Fvector3d> start = affine ? series.fields[t].copy() : Volume<Fvector3d>();
    reportVisits(rules, move(plan, t), number);
    if (affine) pullTowardsAffineMap(series, t, start);
  }
  printf("***  total visited points: %d\n", number);
  rules.smoothAfterStep(series);
}

template <class Rules>
void AffinDeform3D_InterSubjForward(const Rules &rules, Series &series, int resolution) {
  jointPass(rules, series, resolution, "InterSubjForward",
            [&](const StepPlan<Rules> &plan, int frame) {
              return moveFrame(series, plan, frame, {{0, 0}});
            });
}

template <class Rules>
void AffinDeform3D_InterSubjBackward(const Rules &rules, Series &series, int resolution) {
  jointPass(rules, series, resolution, "InterSubjBackward",
            [&](const StepPlan<Rules> &plan, int frame) {
              const InverseMap inverse(series, frame);
              // A visit changes the field around the driving voxel that it finds, not around the
              // visited voxel.
              const int lag = 2 * (inverse.reach() + plan.shift) + plan.around.side / 2 * 2 + 1;
              return visitLattice(series, true, lag, [&] {
                return BackwardMatcher<Rules>(series, plan.search, inverse, frame);
              });
            });
}
