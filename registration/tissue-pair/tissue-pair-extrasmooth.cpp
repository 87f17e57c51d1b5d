// Registers a segmented subject volume to a segmented model volume. Adds smoothing passes, more at
// the start of a run than at the end. Moves voxels by the mean of all matching displacements,
// except in the second half of a run with -s 1 or 2, which uses the best one.
#include "registration/engine/earlier_searches.h"
#include "registration/tissue-pair/tissue_pair.h"

struct ExtraSmooth final : RasterSearch<TissuePair> {
  int AdditionalSmth = 3;

  ExtraSmooth() {
    settings.smoothing.GMVN_EDGE = tissue::whiteNextToVentricle;
    degreeName = "WtDegree";
    allCount = true;
    files += standardIsBetter;
  }
  OptionLines options() override {
    return joined({TissuePair::options(), {hierarchicalOption('A', AdditionalSmth)}});
  }
  void printSettings() const override {
    TissuePair::printSettings();
    printf(" AdditionalSmth=%d\n", AdditionalSmth);
  }

  Volume<ImgAttribute> describe(const Volume<unsigned char> &labels, Role role) override {
    auto attributes = computeAttributes(labels, {1, 1, 1});
    WriteImgAttribute(filePrefix(role), attributes);
    return attributes;
  }

  // Voxels surrounded mostly by ventricle are not selected, except near the end of a run.
  void selectModel(Run &run) const override {
    const float ratio = run.ratio_iteration;
    SelectionThresholds thresholds = modelThresholds(ratio);
    thresholds.ventricle = 21;
    thresholds.ventricleMost = ratio > focusRatio ? std::min(255, int(250 + 5 * ratio * 1.1)) : 250;
    Select3DEdgePointsInModelTO1D(run, thresholds);
  }
  void selectSubject(Run &run) const override {
    SelectionThresholds thresholds = subjectThresholds;
    thresholds.ventricle = 21;
    thresholds.ventricleMost = 250;
    Select3DEdgePointsInObjectTO1D(run, thresholds);
    printSearchArea(makeSearchArea(settings.search_resolution).MyHood);
  }

  int searchRadius(int iteration, float ratio) const override {
    const bool last = settings.XYZres == 1 && iteration == settings.iterations - 1;
    return last ? 1 : TissuePair::searchRadius(iteration, ratio);
  }

  // The fraction of the iterations after which the subject's forces are no longer used.
  float phaseThreshold() const {
    const int n = settings.iterations;
    return float(n - int(n * 0.5 + 1.0)) / n;
  }
  bool computesForces(float ratio) const override { return ratio <= phaseThreshold(); }
  bool usesForces(float ratio) const override { return ratio < phaseThreshold(); }
  Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                const Fvector3d &now, float, int) const override {
    return restOfForce(force, start, now);
  }

  bool onlyBestCounts(float ratio) const override {
    return settings.XYZres <= 2 && ratio >= phaseThreshold();
  }

  void printPhase() const override { printf("ITER_THRD=%f\n", phaseThreshold()); }
  void printDegree(int voxel, const Match &match) const override {
    printf("s=%d  WtDegree=%f\n", voxel, match.degree);
  }
  void printUpdate(int voxels, int voxel, const Match &match) const override {
    const Fvector3d &d = match.displacement;
    printf("%d->   OL(%d)=%f: (%f,%f,%f)  MatchNum=%d\n", voxels, voxel, match.degree, d.x, d.y,
           d.z, match.goodEnough);
  }

  void afterStep(Run &run, int iteration) const override {
    const int times =
        hierarchicalSmoothing(AdditionalSmth, settings.XYZres, run.ratio_iteration, iteration);
    for (int i = 0; i < times; i++) smoothField(run);
  }

  void saveWarped(const Run &run, const Stage &stage) const override {
    SaveCurrentWarpingResultOnSegmentedObj(byteOf(run.subject, &ImgAttribute::Tiss), run.field,
                                           stage, false);
  }
};

int main(int argc, char **argv) {
  PairRegistration<ExtraSmooth>().run(argc, argv);
}
