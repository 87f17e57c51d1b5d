// Registers a segmented subject volume to a segmented model volume, with more smoothing early in a
// run and displacements that are means over all candidates that fit.
#include "registration/tissue-pair/earlier_searches.h"
#include "registration/tissue-pair/raster_search.h"
#include "registration/tissue-pair/tissue_pair.h"

// The mean of all displacements that fit, weighted by how well they do and how short they are. Late
// in the runs at fine rates the best one replaces it.
class MeanOfCandidates {
 public:
  MeanOfCandidates(int reach, float leastDegree, bool onlyBest)
      : reach_(reach), least_(leastDegree), onlyBest_(onlyBest) {}

  float bound() const { return 1 - least_; }
  float needed() const { return least_; }
  void offer(const Fvector3d &d, const Agreement &agreement) {
    if (agreement.degree <= least_) return;
    if (agreement.degree > bestDegree_) {
      bestDegree_ = agreement.degree;
      best_ = d;
    }
    const float length = (std::abs(d.x) + std::abs(d.y) + std::abs(d.z)) / 3.0;
    const float weight = agreement.degree * gaussianWeight(length, reach_);
    sum_ = sum_ + d * weight;
    weights_ += weight;
    accepted_++;
  }
  Match match() const {
    if (accepted_ == 0) return {{}, 0, 0};
    const Fvector3d mean = {sum_.x / weights_, sum_.y / weights_, sum_.z / weights_};
    return {onlyBest_ ? best_ : mean, float(least_ + 0.001), accepted_};
  }

 private:
  const int reach_;
  const float least_;
  const bool onlyBest_;
  float bestDegree_ = 0, weights_ = 0;
  Fvector3d best_ = {}, sum_ = {};
  int accepted_ = 0;
};

// A subject voxel pulls every model voxel that fits, more when it fits better and is nearer.
class PullsOnAll {
 public:
  PullsOnAll(int reach, float leastDegree) : reach_(reach), least_(leastDegree) {}

  float needed() const { return least_; }
  void offer(int voxel, const Fvector3d &force, float degree) {
    if (degree <= least_) return;
    const float length = (std::abs(force.x) + std::abs(force.y) + std::abs(force.z)) / 3.0;
    pulls_.push_back({voxel, force, degree * gaussianWeight(length, reach_)});
  }
  const std::vector<Pull> &pulls() const { return pulls_; }

 private:
  const int reach_;
  const float least_;
  std::vector<Pull> pulls_;
};

struct ExtraSmooth : RasterSearch<TissuePair> {
  static constexpr char usage[] = TISSUE_PAIR_USAGE FURTHER_PAIR_USAGE
      "\t -A <int>               : additional smoothing times for hierarchical smoothing; "
      "default:3\n";
  static constexpr char degreeName[] = "WtDegree";
  int AdditionalSmth = 3;

  ExtraSmooth() { settings.smoothing.GMVN_EDGE = tissue::whiteNextToVentricle; }
  std::vector<Option> options() {
    std::vector<Option> options = TissuePair::options();
    options.push_back({'A', &AdditionalSmth});
    return options;
  }
  void printSettings() const {
    TissuePair::printSettings();
    printf(" AdditionalSmth=%d\n", AdditionalSmth);
  }

  void describe(Volume<ImgAttribute> &attributes, const std::string &prefix) const {
    computeAttributes(attributes, {1, 1, 1});
    WriteImgAttribute(prefix, attributes);
  }

  // Voxels deep inside the ventricles drive nothing.
  void selectModel(Registration<ImgAttribute> &run) const {
    const float ratio = run.ratio_iteration;
    SelectionThresholds thresholds = modelThresholds(ratio);
    thresholds.ventricle = 21;
    thresholds.ventricleMost = ratio > focusRatio ? std::min(255, int(250 + 5 * ratio * 1.1)) : 250;
    Select3DEdgePointsInModelTO1D(run, thresholds);
  }
  void selectSubject(Registration<ImgAttribute> &run) const {
    Select3DEdgePointsInObjectTO1D(run, SelectionThresholds{229, 102, 21, 250, 63});
    // The log states the area of the earlier searches, too.
    SearchArea(settings.search_resolution);
  }

  int searchRadius(int iteration, float ratio) const {
    const bool last = settings.XYZres == 1 && iteration == settings.iterations - 1;
    return last ? 1 : TissuePair::searchRadius(iteration, ratio);
  }

  // The ratio from which on the subject's forces are no longer used.
  float phaseThreshold() const {
    const int n = settings.iterations;
    return float(n - int(n * 0.5 + 1.0)) / n;
  }
  bool computesForces(float ratio) const { return ratio <= phaseThreshold(); }
  bool usesForces(float ratio) const { return ratio < phaseThreshold(); }
  Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                const Fvector3d &now, float, int) const {
    return force + (start - now);
  }

  MeanOfCandidates choiceOfCandidates(int reach, float ratio) const {
    return {reach, settings.MatchingDegreeOfMdlOnImgEdge,
            settings.XYZres <= 2 && ratio >= phaseThreshold()};
  }
  PullsOnAll choiceOfPulls(int reach, float leastDegree) const { return {reach, leastDegree}; }

  void printPhase() const { printf("ITER_THRD=%f\n", phaseThreshold()); }
  void printDegree(int voxel, const Match &match) const {
    printf("s=%d  WtDegree=%f\n", voxel, match.degree);
  }
  void printUpdate(int voxels, int voxel, const Match &match) const {
    const Fvector3d &d = match.displacement;
    printf("%d->   OL(%d)=%f: (%f,%f,%f)  MatchNum=%d\n", voxels, voxel, match.degree, d.x, d.y,
           d.z, match.remark);
  }

  // Smooths more the earlier the iteration and the coarser the grid.
  void afterStep(Registration<ImgAttribute> &run, int iteration) const {
    const float smoothing = AdditionalSmth * ((run.ratio_iteration / -2 + 1) * settings.XYZres);
    const int times = 0.5 + smoothing;
    printf("level=%f:  iter=%d  hierarchicalSmth=%d\n", settings.XYZres, iteration, times);
    for (int i = 0; i < times; i++) smoothField(run);
  }

  void saveWarpedLabels(const Volume<unsigned char> &labels, const Volume<Fvector3d> &field,
                        const Stage &stage) const {
    SaveCurrentWarpingResultOnSegmentedObj(labels, field, stage, false);
  }
};

int main(int argc, char **argv) {
  return PairRegistration<ExtraSmooth>().run(argc, argv);
}
