// Fits any model surface to an edge volume.
#include "lib/program/waiting_threads.h"
#include "surface-models/edge_volume_fit.h"
#include "surface-models/pose_search.h"
#include "surface-models/surface_fit.h"

namespace {

class KoltRules final : public ImageFitRules {
 public:
  static constexpr bool fixedRings = true, showsRatio = false, showsSampling = false;
  static constexpr int reportEvery = 20, keepHalfWidth = 11;
  static constexpr float keepReach = 10;

  KoltRules(const FitSettings &settings, const Surface &surface, const Volume<unsigned char> &edges)
      : ImageFitRules(settings, surface, nullptr,
                      {edges.rows(), edges.columns(), edges.slices(),
                       [&](int k, int i, int j) {
                         // The two limits are independent: a voxel becomes a target from
                         // Edge_threshold on, but gets the keeping bit from 129 on, whatever the
                         // option says.
                         const int strength = edges[k][i][j];
                         return (strength >= settings.Edge_threshold ? 1 : 0) |
                                (strength >= 129 ? Targets::keeping : 0);
                       }},
                      3) {}

  int range(int iteration, float) const override {
    const int first = settings.search_resolution;
    // Shrinks linearly from the first range towards 3: with a first range of 20 and 100
    // iterations, iteration 50 gives 20 - int(8.5) = 12 and iteration 99 gives 4. The 3.0 makes
    // the division a floating-point one. The result must be at least 1, because schedule uses it
    // as the upper bound of a clamp that starts at 1.
    return std::max(1, first - int((first - 3.0) * iteration / settings.iterations));
  }
  Schedule schedule(const Step &step) const override {
    const long long CoverageSizeOnCurrentPoint = settings.MaxNeighborSize;
    // Computed as long long so that doubling a large range cannot overflow. A range of 20 and a
    // coverage of 3 give 13 rings; a range of 1 gives 0, which clamp raises to 1.
    const long long rings = 2LL * step.range / CoverageSizeOnCurrentPoint;
    Schedule schedule;
    schedule.incre = std::max(1, step.shift() / 5);
    schedule.maxLevel = std::clamp<long long>(rings, 1, step.range);
    schedule.searchedNum = searchedNum(step, 1);
    schedule.t = std::min(2, step.range / 10);
    schedule.STEPNBR = 6;
    return schedule;
  }
  // A vertex that is not yet in any neighbourhood has the mark -1, so it is always visited.
  bool visits(const Visit &visit, const Step &, const Schedule &schedule) const override {
    return visit.mark < schedule.searchedNum || visit.place < schedule.searchedNum;
  }
  bool reports(const Visit &visit) const override { return visit.vertex % reportEvery == 0; }
  void reportProgress(const Visit &, float) const override { printf("\n"); }

  bool admits(const Fvector3d &, const Fvector3d &, int) const override { return true; }
  double shapeChange(double before, double after) const override {
    // The change is relative to the old value; the small addend avoids a division by zero when
    // that value is 0.
    return std::fabs(after - before) / (std::fabs(before) + 0.0001);
  }
  float smoothing(int) const override { return 0.1f; }
  float rate(int, const Step &) const { return settings.Deform_RATE; }
  float localShare(int, const Step &step) const override {
    return float(0.5 + 0.5 * std::exp(-step.range / 2.0 / 20 / 20));
  }
  double localDivisor() const override { return 1; }
};

void placeModel(Surface &surface, const KoltRules &rules) {
  // Every vertex is scored, and dividing each score by the vertex count makes their sum a mean.
  // Shifts are tried along z only, by -2, 0 and 2.
  BallDegrees degrees(rules.targets, 6);
  std::vector<int> all;
  for (int v = 0; v < surface.mesh.count(); v++) all.push_back(v);
  EstimatingScalingAndShiftOf3DSurfaceFromImg(
      surface.mesh.positions,
      {combinations(valuesFrom(0.9f, 0.05f, 1.1f), valuesFrom(0.9f, 0.05f, 1.3f),
                    {0.95f, 1, 1.05f}),
       combinations({0}, {0}, {-2, 0, 2})},
      all, [&](int, const Fvector3d &p) { return degrees(p, 0) / surface.mesh.count(); });
}

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  EdgeVolumeFit run(argc, argv,
                    "the number of rings of neighbours that move along with a vertex is twice the "
                    "search range divided by this",
                    "CoverageSizeOnCurrentPoint", 3, false);
  // Built before the placement, because placeModel scores the model against the targets in the
  // rules.
  KoltRules rules(run.fit, run.surface, run.edges);
  if (run.StatisticsEmployedOrNot) {
    // The correction has to be assigned first; only then is there an object whose refit can be
    // changed.
    rules.correction = run.correction();
    rules.correction->refit = false;
  }
  if (run.fit.EstimateTransformOrNot) {
    placeModel(run.surface, rules);
    run.save(afterPlacement);
  }
  SurfaceFit<KoltRules>(run.surface, rules).run([&](int number) { run.save(number); });
  return 0;
}
