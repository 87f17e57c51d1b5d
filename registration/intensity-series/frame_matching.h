// Aligns one frame of a series to other frames. For each voxel of a lattice, searches for the
// displacement after which the neighbourhoods agree, and applies it to the field of the moved
// frame.
#pragma once

#include "lib/numeric/vector_geometry.h"
#include "lib/program/ordered_pipeline.h"
#include "registration/engine/displacement_search.h"
#include "registration/engine/local_field.h"
#include "registration/intensity-series/series_registration.h"

// A frame with which the moved frame is compared, and its number in the log.
struct Source {
  int frame, number;
};

// The result of one search, for the log.
struct Visit {
  Ivector3d voxel;
  int frame, source;
  bool searched;  // false if the voxel's current position is outside the moved frame
  Match match;
};

// The data shared by all searches of a step. The constructor prints the settings of the step.
template <class Rules>
struct StepPlan {
  StepPlan(const Rules &rules, const Series &series, int resolution)
      : shift(std::max(1, resolution / 2)),
        increment(std::max(1, shift / 3)),
        threshold(announce(rules, series)),
        around(surroundingsOf(2 * shift + 3, rules, series.attributes[0])),
        candidates(rules.candidates(shift, increment)),
        search{rules, around, candidates, threshold, shift, series.ratio_iteration} {
    printf("nbr num:%d with rad %d\n", around.side, int(around.offsets.size()));
    printf("incre=%d  max=%d\n", increment, shift + 1);
  }
  StepPlan(const StepPlan &) = delete;

  const int shift, increment;
  const float threshold;
  const Surroundings around;
  const Candidates candidates;
  const SearchPlan<Rules> search;

 private:
  float announce(const Rules &rules, const Series &series) const {
    printf("Shift=%d\n", shift);
    const float threshold = rules.threshold(series.ratio_iteration);
    printf("SMR_THR=%f\n", threshold);
    return threshold;
  }
};

// The voxel to which the field moves voxel p. If the position is outside the volume, so is the
// result.
inline Ivector3d movedVoxel(const Ivector3d &p, const Volume<Fvector3d> &field) {
  const Fvector3d &u = field[p];
  return {nearestIndex(p.x + u.x, field.rows()), nearestIndex(p.y + u.y, field.columns()),
          nearestIndex(p.z + u.z, field.slices())};
}

// Applies a displacement to the field around a voxel.
template <class Rules>
void pushSurroundings(Volume<Fvector3d> &field, const Ivector3d &voxel, const Fvector3d &shift,
                      const SearchPlan<Rules> &plan, LocalField &local) {
  const MatchingSettings &settings = plan.rules.settings;
  const float rate = settings.Deform_RATE + float(0.005 * plan.ratio),
              longest = plan.rules.capsSmoothing(plan.ratio) ? Fvector3dmag(shift) : INFINITY;
  const Lanes d = toLanes(shift);
  local.load(field, voxel);
  local.update(field, [&](size_t n, Lanes toMean) {
    const Lanes smoothing = toLanes(shortened(toVector(toMean * settings.smoothFactor), longest));
    return rate * (d * plan.around.weights[n] + smoothing);
  });
  local.store(field);
}

template <class Rules>
class FrameMatcher {
 public:
  FrameMatcher(Series &series, const SearchPlan<Rules> &plan, int moved)
      : series_(series), plan_(plan), moved_(moved), search_(plan), local_(plan.around) {}

  // Compares the voxel with each source in which it is a driving voxel, and applies the
  // displacements found. In the first 60% of a run, stops after the first source that matches.
  void visit(const Ivector3d &voxel, const std::vector<Source> &sources,
             std::vector<Visit> &visits) {
    for (const Source &source : sources) {
      const Ivector3d from = movedVoxel(voxel, series_.fields[source.frame]);
      const Volume<IntensityAttribute> &model = series_.attributes[source.frame];
      if (!model.contains(from) || !plan_.rules.MdlThreshold(model[from])) continue;
      visits.push_back({voxel, moved_, source.number, false, {}});
      Volume<Fvector3d> &field = series_.fields[moved_];
      const Ivector3d now = movedVoxel(voxel, field);
      if (!field.contains(now)) continue;
      visits.back().searched = true;
      const Match match = visits.back().match = findMatch(source.frame, from, now);
      if (!(match.degree > plan_.rules.settings.MatchingDegreeOfMdlOnImgEdge)) continue;
      if (Fvector3dmag(match.displacement) != 0)
        pushSurroundings(field, voxel, match.displacement, plan_, local_);
      if (plan_.ratio < 0.6) break;
    }
  }

 private:
  Match findMatch(int source, const Ivector3d &from, const Ivector3d &now) {
    const Volume<IntensityAttribute> &model = series_.attributes[source],
                                     &subject = series_.attributes[moved_];
    const IntensityAttribute &driving = model[from];
    // The field maps the voxels of the first frame to the moved frame. There is no such field for
    // other source frames, so assume that the neighbours have the same offsets in both frames.
    if (source == 0) {
      const Fvector3d *field = &series_.fields[moved_][from];
      const Fvector3d centre = toFloat(from);
      return search_(model, from, driving, subject, now,
                     [&](const Sample &s) { return centre + s.shift + field[s.place]; });
    }
    return search_(model, from, driving, subject, now,
                   [&](const Sample &s) { return now + s.offset; });
  }

  Series &series_;
  const SearchPlan<Rules> plan_;
  const int moved_;
  DisplacementSearch<IntensityAttribute, Rules> search_;
  LocalField local_;
};

// Visits the voxels of a lattice: every second row and column, and every slice or every second one.
// Works in parallel, with the same result as visiting them one by one.
//
// Each thread calls makeVisitor() to create its own function visit(voxel, visits). Visits in rows
// that are more than `lag` apart must not affect each other.
template <class MakeVisitor>
std::vector<Visit> visitLattice(const Series &series, bool everySlice, int lag,
                                MakeVisitor makeVisitor) {
  const Volume<Fvector3d> &field = series.fields[0];
  const int rows = field.rows(), columns = field.columns(), slices = field.slices(),
            phase = series.IniSTEP;
  std::vector<std::vector<Visit>> ofRow(size_t(slices) * rows);
  // Only visited slices are passed to the pipeline. Others would delay it, because each slice waits
  // for the previous one.
  const int first = everySlice ? 0 : phase, step = everySlice ? 1 : 2;
  orderedPipeline((slices - first + step - 1) / step, rows, lag, [&] {
    return [&, visit = makeVisitor()](int visited, int row) mutable {
      if (row % 2 != phase) return;
      const int slice = first + visited * step;
      std::vector<Visit> &visits = ofRow[size_t(slice) * rows + row];
      for (int column = phase; column < columns; column += 2) visit({row, column, slice}, visits);
    };
  });
  std::vector<Visit> all;
  for (const std::vector<Visit> &visits : ofRow)
    all.insert(all.end(), visits.begin(), visits.end());
  return all;
}

// Aligns frame `moved` to the sources.
template <class Rules>
std::vector<Visit> moveFrame(Series &series, const StepPlan<Rules> &plan, int moved,
                             const std::vector<Source> &sources) {
  // A visit changes vectors up to side / 2 voxels away, and reads vectors up to one voxel beyond
  // those.
  const int lag = plan.around.side / 2 * 2 + 1;
  return visitLattice(series, plan.search.rules.visitsEverySlice, lag, [&] {
    return [&, matcher = FrameMatcher<Rules>(series, plan.search, moved)](
               const Ivector3d &voxel, std::vector<Visit> &visits) mutable {
      matcher.visit(voxel, sources, visits);
    };
  });
}

// Prints every thousandth visit, unless the voxel's position was outside the moved frame. `number`
// is the number of visits so far in this step or pass.
template <class Rules>
void reportVisits(const Rules &rules, const std::vector<Visit> &visits, int &number) {
  for (const Visit &visit : visits) {
    if (++number % 1000 != 0 || !visit.searched) continue;
    rules.printFound(number, visit);
    const Fvector3d &d = visit.match.displacement;
    if (visit.match.degree > rules.settings.MatchingDegreeOfMdlOnImgEdge && Fvector3dmag(d) != 0)
      printf("                  (%d,%d,%d,%d) -> (%f,%f,%f)\n", visit.frame, visit.voxel.x,
             visit.voxel.y, visit.voxel.z, d.x, d.y, d.z);
  }
}
