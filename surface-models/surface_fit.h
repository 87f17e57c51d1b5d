// The surface fit that all fitting programs share. Each of them passes its own rules.
//
//   GlandRules rules(...);
//   SurfaceFit<GlandRules>(surface, rules).run([&](int number) { ... });
#pragma once

#include <utility>

#include "lib/numeric/alignment.h"
#include "surface-models/shift_search.h"

// Runs the iterations that deform a surface and asks the rules for the choices that differ between
// programs. Each iteration recomputes the normals and sweeps over the vertices; a visited vertex
// gets its shift from the rules or from ShiftSearch, and its whole neighbourhood moves along with
// weights that depend on the ring. For rules that search, finish then scales down or up the local
// part of the movement and applies the learnt shapes, where the rules ask for it. The methods
// share positions_, which refers to the surface's own positions. Surface and rules are held by
// reference and must outlive the object.
template <class Rules>
class SurfaceFit {
 public:
  SurfaceFit(Surface &surface, Rules &rules) : surface_(surface), rules_(rules) {}

  // Calls save(number) after every iteration.
  template <class Save>
  void run(Save save) {
    const FitSettings &settings = rules_.settings;
    // Larger than any volume, and than any structure that the model may be meant for.
    const double largest = std::max(1000.0, 10 * size());
    if constexpr (Rules::searches)
      if (settings.iterations > 0)
        warnAboutOutside(positions_, rules_.targets, rules_.placingAdvice);
    for (int i = 0; i < settings.iterations; i++) {
      // Prints at most five such headings: with 20 iterations, at 0, 5, 10 and 15. Adding 1 keeps
      // the divisor above 0 when there are fewer than five iterations.
      if (i % (settings.iterations / 5 + 1) == 0) printf("\ni=%d\n\n", i);
      // The search reads these normals, and they are out of date after each iteration; a save
      // through SaveResults also reverses them.
      surface_.mesh.normals = find_norms_byFaces(positions_, surface_.faces);
      const float ratio = float(i) / settings.iterations;
      const Step step = {rules_.range(i, ratio), ratio};
      printf("\n\n\n****************i=%d:   resolution=%d", i, step.range);
      if (Rules::showsRatio) printf("  ratio_iteration=%f", ratio);
      printf("************\n");
      AffinDeform3D(step);
      // The negated comparison also catches a size that is not a number.
      if (!(size() <= largest))
        fail("iteration %d: the surface has been torn apart; is option -R too large?", i);
      save(settings.last_order + i);
    }
    puts("Deformation step has been finished!");
  }

 private:
  using Real = typename Rules::Real;

  // The distance from the first vertex to the farthest one; NaN if a coordinate is not a number.
  double size() const {
    double farthest = 0;
    for (const Fvector3d &p : positions_) {
      const double distance = Fvector3dmag(p - positions_[0]);
      // Once the result is not a number, no ordinary distance can replace it, because comparisons
      // with it are false.
      if (distance > farthest || std::isnan(distance)) farthest = distance;
    }
    return farthest;
  }

  // Moves the vertices one after another. Each move already takes the previous ones into account.
  void AffinDeform3D(const Step &step) {
    // finish needs the positions from before the sweep to separate the common movement from the
    // local one.
    const std::vector<Fvector3d> before = positions_;
    const int n = int(positions_.size());
    printf("Shift=%d\n", step.shift());
    rules_.prepare(step);
    const Schedule schedule = rules_.schedule(step);
    printf("incre=%d  max=%d   searched Num=%d    t=%d", schedule.incre, schedule.maxLevel,
           schedule.searchedNum, schedule.t);
    if (Rules::showsSampling) printf("    STEPNBR=%d", schedule.STEPNBR);
    printf("\n");

    if constexpr (Rules::searches) rules_.startSearch(schedule, Rules::keepHalfWidth);
    RingWalk walk(surface_.mesh.neighbours, rules_.partners);
    int visited = 0, last = Start_Search_Point_;
    for (int place = 0; place < n; place += rules_.sweepStep()) {
      // Wraps around the end of the vertex list: with 10 vertices, start 7 and a sweep step of 3,
      // the order is 7, 0, 3, 6. The sum is formed in long long so that it cannot overflow.
      const int s = int((Start_Search_Point_ + (long long)place) % n);
      Visit visit = {s, place, walk.mark(s), visited};
      if (!rules_.visits(visit, step, schedule)) continue;
      visit.visited = ++visited;
      last = s;
      if (rules_.reports(visit)) {
        printf("\ns=%d tag[%d]=%d       Last_searched_point= %d", s, s, visit.mark, s);
        rules_.reportProgress(visit, float(visited) / schedule.searchedNum);
      }
      moveNeighbourhood(walk, s, step, schedule);
    }
    // The next sweep begins at the last vertex visited in this one, or at the same start if none
    // was visited.
    Start_Search_Point_ = last;
    if constexpr (Rules::searches) finish(before, step);
  }

  void moveNeighbourhood(RingWalk &walk, int s, const Step &step, const Schedule &schedule) {
    walk.start(s);
    int rings = 0;
    // Stops early when the mesh has no further vertices to add; the attempt that added none is
    // still counted in rings.
    while (rings < schedule.maxLevel) {
      rings++;
      if (walk.recurse_curvature() == 0) break;
    }
    if (Rules::showsSampling && s % 100 == 0)
      printf("%d Neighborhood got!\n", int(walk.vertices().size()));
    rules_.reportRings(rings, schedule);
    if (Rules::fixedRings) rings = schedule.maxLevel;

    // Stays this high if no search takes place, so that a shift set by the rules passes any
    // threshold below 10000.
    float degree = 10000;
    Fvector3d shift = {0, 0, 0};
    if (!rules_.force(s, step, shift)) {
      if constexpr (Rules::searches) {
        const auto found = ShiftSearch<Rules>(rules_, step, schedule).find(walk, rings);
        degree = found.degree;
        shift = found.shift;
      }
    }
    if (s % 100 == 0) printf("s=%d  MaxDegree=%f\n", s, degree);
    // With movesAnyway, the neighbourhood is moved even after a failed search; the shift is then
    // zero and only the pull of the neighbours acts.
    if (!(degree > rules_.settings.MatchingDegreeOfMdlOnImgEdge || rules_.movesAnyway(step)))
      return;
    if (s % Rules::reportEvery == 0)
      printf("%d->   OL(%d)=%f: (%f,%f,%f)\n", schedule.searchedNum, s, degree, shift.x, shift.y,
             shift.z);
    for (int ring = 0; ring < walk.rings(); ring++) {
      // The same weights as in ShiftSearch, so the search has scored the shift that each ring now
      // receives, apart from rate and pull.
      const float weight = ExpWeight(ring, rings);
      for (int i = walk.ringStart(ring); i < walk.ringStart(ring + 1); i++)
        move(walk.vertices()[i], shift, weight, step);
    }
  }

  // The rate scales shift and pull together: a shift of 4 with weight 0.5, a pull of 1 and a rate
  // of 0.5 move the coordinate by 1.5.
  void move(int u, const Fvector3d &shift, Real weight, const Step &step) {
    const Fvector3d pull = pullOfNeighbours(u);
    const Real rate = rules_.rate(u, step);
    Fvector3d &p = positions_[u];
    p = {float(p.x + rate * (shift.x * weight + pull.x)),
         float(p.y + rate * (shift.y * weight + pull.y)),
         float(p.z + rate * (shift.z * weight + pull.z))};
  }

  // Points from the vertex to the mean of its neighbours. With neighbours at 3 and 5, the vertex
  // at 6 and a smoothing of 0.5, the pull is -1. If the vertex has a partner and the rules pull
  // across, the partner's neighbours count equally.
  Fvector3d pullOfNeighbours(int u) const {
    const float smoothing = rules_.smoothing(u);
    if (smoothing == 0) return {0, 0, 0};
    Fvector3d sum = {0, 0, 0};
    int count = 0;
    const auto add = [&](int vertex) {
      for (int neighbour : surface_.mesh.neighbours[vertex]) {
        sum = sum + positions_[neighbour];
        count++;
      }
    };
    add(u);
    if (Rules::pullsAcross && (*rules_.partners)[u] >= 0) add((*rules_.partners)[u]);
    if (count == 0) return {0, 0, 0};
    return (sum / float(count) - positions_[u]) * smoothing;
  }

  void finish(std::vector<Fvector3d> before, const Step &step) {
    if (rules_.splits()) {
      rules_.reportLocalRatio(step);
      alignPoints(positions_.data(), before.data(), int(before.size()));
      // After the alignment, before[v] serves as the affine part and the rest as the local part.
      // With 10 as the affine coordinate, 14 as the current one, a share of 0.5 and a divisor of
      // 2, the result is 11.
      for (int v = 0; v < int(before.size()); v++) {
        const Fvector3d &affine = before[v];
        const Fvector3d local = (positions_[v] - affine) * rules_.localShare(v, step);
        const double divisor = rules_.localDivisor();
        positions_[v] = {float(affine.x + local.x / divisor), float(affine.y + local.y / divisor),
                         float(affine.z + local.z / divisor)};
      }
    }
    const bool corrected = rules_.correction && StatisticalMapping(positions_, *rules_.correction);
    // The exchange comes last, so the flag is set only by a failed correction and the warning
    // appears once, although the correction is tried again in each iteration.
    if (rules_.correction && !corrected && !std::exchange(toldMissingModel_, true))
      warn("%s%s: is missing or not a shape model of this mesh; the fit continues without one",
           rules_.correction->folder.c_str(), shapeModelFile);
    printf("statistics information %sadded!\n\n\n", corrected ? "" : "not ");
  }

  Surface &surface_;
  // Initialised from surface_, which must therefore be declared before it.
  std::vector<Fvector3d> &positions_ = surface_.mesh.positions;
  Rules &rules_;
  int Start_Search_Point_ = 0;
  bool toldMissingModel_ = false;
};
