// Searches for the displacement after which a voxel's neighbourhood agrees best with the subject.
#pragma once

#include <cstddef>

#include "registration/engine/matching_rules.h"

// The data shared by all searches of an iteration. The rules must have a member `settings` that
// contains MatchingSettings.
template <class Rules>
struct SearchPlan {
  const Rules &rules;
  const Surroundings &around;
  const Candidates &candidates;
  float threshold;  // minimum similarity for two driving voxels to match
  int reach;        // approximate length of the longest displacement along each axis
  float ratio;      // fraction of the iterations done
};

// Searches for displacements. Each thread needs its own object, because the object contains
// buffers.
template <class Attribute, class Rules>
class DisplacementSearch {
 public:
  explicit DisplacementSearch(const SearchPlan<Rules> &plan)
      : plan_(plan),
        models_(plan.around.samples.size()),
        targets_((plan.around.samples.size() + 1) * 3 * plan.candidates.steps.size()) {}

  // Searches for the displacement after which the neighbourhood of voxel p in `model` agrees best
  // with `subject`. `centre` is the current position of p, and now(sample) is the current position
  // of a neighbouring voxel. The displacements to try are added to these positions.
  //
  // If positions are given as floats, they are rounded to the nearest voxel, and neighbours follow
  // a displacement according to their weight. If positions are integers, neighbours follow a
  // displacement fully.
  template <class Position, class Now>
  Match operator()(const Volume<Attribute> &model, const Ivector3d &p, const Attribute &driving,
                   const Volume<Attribute> &subject, const Position &centre, Now now) {
    const Rules &rules = plan_.rules;
    const int samples = models_.size();
    const Attribute *voxels = subject.data();
    float similarity = rules.similarityAtFirst;
    bool prepared = false;
    setTargets(samples, centre, 1, subject);
    const auto searchFor = [&](auto choice) {
      for (const Ivector3d &e : plan_.candidates.order) {
        const ptrdiff_t at = target(samples, e);
        if (at < 0 || !rules.matches(driving, voxels[at], plan_.threshold, similarity)) continue;
        if (!prepared) prepareSamples(model, p, subject, now);
        prepared = true;
        auto sample = [&](int s, const Attribute *&modelVoxel, const Attribute *&subjectVoxel) {
          modelVoxel = models_[s];
          const ptrdiff_t at = target(s, e);
          subjectVoxel = at < 0 ? nullptr : voxels + at;
          if (modelVoxel && subjectVoxel && !rules.comparable(*modelVoxel, *subjectVoxel))
            subjectVoxel = nullptr;
        };
        choice.offer(plan_.candidates[e], compare<Attribute>(plan_.around, rules, choice.bound(),
                                                             choice.needed(), sample));
        if (choice.done()) break;
      }
      Match match = choice.match();
      match.similarity = similarity;
      return match;
    };
    if (!rules.allCount) return searchFor(BestCandidate(rules.goodEnough));
    return searchFor(MeanOfCandidates(plan_.reach, rules.settings.MatchingDegreeOfMdlOnImgEdge,
                                      rules.onlyBestCounts(plan_.ratio)));
  }

 private:
  template <class Now>
  void prepareSamples(const Volume<Attribute> &model, const Ivector3d &p,
                      const Volume<Attribute> &subject, Now now) {
    for (size_t s = 0; s < models_.size(); s++) {
      const Sample &sample = plan_.around.samples[s];
      const Ivector3d &o = sample.offset;
      const bool inside = model.contains(p + o);
      models_[s] = inside ? &model[p] + sample.place : nullptr;
      if (inside) setTargets(s, now(sample), sample.weight, subject);
    }
  }

  // The axes are independent, so a sample's target is computed once per axis and step, not once per
  // displacement. It is stored as the contribution of this axis to the index into the subject's
  // data.
  template <class Position>
  void setTargets(int sample, const Position &from, float weight,
                  const Volume<Attribute> &subject) {
    const int rows = subject.rows(), columns = subject.columns(), slices = subject.slices();
    ptrdiff_t *places = &targets_[sample * 3 * plan_.candidates.steps.size()];
    for (float step : plan_.candidates.steps) {
      *places++ = place(from.x, step, weight, rows, columns);
      *places++ = place(from.y, step, weight, columns, 1);
      *places++ = place(from.z, step, weight, slices, ptrdiff_t(rows) * columns);
    }
  }

  static ptrdiff_t place(float coordinate, float step, float weight, int n, ptrdiff_t stride) {
    const int index = nearestIndex(coordinate + step * weight, n);
    return index < 0 ? outside : index * stride;
  }
  // Doesn't use nearestIndex, which would round -1 to 0.
  static ptrdiff_t place(int voxel, float step, float, int n, ptrdiff_t stride) {
    const int index = voxel + int(step);
    return index < 0 || index >= n ? outside : index * stride;
  }

  // Returns the index of the sample's target, or a negative number if the target is outside the
  // volume.
  ptrdiff_t target(int sample, const Ivector3d &e) const {
    const ptrdiff_t *places = &targets_[sample * 3 * plan_.candidates.steps.size()];
    return places[3 * e.x] + places[3 * e.y + 1] + places[3 * e.z + 2];
  }
  static constexpr ptrdiff_t outside = PTRDIFF_MIN / 4;

  const SearchPlan<Rules> plan_;
  std::vector<const Attribute *> models_;  // model voxel of each sample; null outside the volume
  std::vector<ptrdiff_t> targets_;  // index contributions: of all samples, then of the centre
};
