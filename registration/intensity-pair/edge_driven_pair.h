// Common base of the pair registrations that are driven by intensity or tensor edges. They use the
// older search (RasterSearch). The minimum similarity falls less than in other registrations, and
// in the second half of a run more and more driving voxels are selected.
#pragma once

#include "lib/field/field_smoothing.h"
#include "registration/engine/earlier_searches.h"
#include "registration/engine/pair_registration.h"
#include "registration/engine/similarity.h"

// `Thresholds` is a function object that takes a voxel's attributes and returns whether it is a
// driving voxel.
template <class Attribute, class Thresholds, class Voxel = unsigned char>
struct EdgeDrivenPair : RasterSearch<PairProgram<Attribute, Voxel>> {
  using Base = PairProgram<Attribute, Voxel>;
  using Base::settings;
  using typename Base::Input;
  using typename Base::Run;

  float CurrentRequirePercent = 0;
  Thresholds MdlThreshold, ObjThreshold;

  EdgeDrivenPair() {
    Base::beyondVolume = 0;
    settings.ConfidenceUpdates = true;
    settings.finerRun = "-F -C 1";
  }

  OptionLines edgePairOptions() {
    return joined(
        {edgeOptions(settings.edges),
         {forcesOption(settings),
          {'E', "extra smoothing passes per iteration", &settings.smoothing.SmoothingTimes}}});
  }
  void printEdgePairSettings(bool most = true) const {
    printMatchingSettings(settings);
    printf(" ConfidenceOnLastDeformation=%f\n", settings.ConfidenceOnLastDeformation);
    printEdgeSettings(settings.edges, most);
  }

  // Computes the attributes of a volume, which describe a ball of the given radius around each
  // voxel. Also sets the thresholds that select the required fraction of the voxels as driving
  // voxels.
  virtual Volume<Attribute> computeAttributes(const Input &voxels, int radius, Role role,
                                              Thresholds &thresholds) = 0;
  virtual void writeAttributes(const std::string &prefix,
                               const Volume<Attribute> &attributes) const = 0;
  virtual void printThresholds(Role role) const = 0;
  Volume<Attribute> describe(const Input &voxels, Role role) override {
    const int radius = this->ballRadius(3);
    printf("scale=%d\n", radius);
    auto attributes =
        computeAttributes(voxels, radius, role, role == Role::model ? MdlThreshold : ObjThreshold);
    printThresholds(role);
    writeAttributes(filePrefix(role), attributes);
    return attributes;
  }
  void selectModel(Run &run) const override { Select3DEdgePointsInModelTO1D(run, MdlThreshold); }
  void selectSubject(Run &run) const override {
    Select3DEdgePointsInObjectTO1D(run, ObjThreshold);
    printUnusedSearchArea();
  }
  virtual void printUnusedSearchArea() const {
    printSearchArea(makeSearchArea(settings.search_resolution).MyHood);
  }

  virtual float shareOfEdges(const Volume<Attribute> &model) const = 0;
  void beforeIterations(const Run &run) override {
    printf("Percent of Canny edge points in Mdl image %f\n", shareOfEdges(run.model));
    atStart_ = MdlThreshold;
    CurrentRequirePercent = settings.edges.StartPercent;
  }

  // Lowers the model's thresholds until the fraction CurrentRequirePercent of the voxels is
  // selected. The minimum edge strengths are those of `atStart`, multiplied by `share`.
  virtual void lowerThresholds(const Volume<Attribute> &model, const Thresholds &atStart,
                               double share) = 0;
  void relaxSelection(const Run &run) override {
    CurrentRequirePercent = drivingShareAt(run.ratio_iteration, settings.edges);
    lowerThresholds(run.model, atStart_, edgeFloorAt(run.ratio_iteration));
  }

  float threshold(float ratio) const override { return (1 - ratio) * 0.6 + 0.2; }
  void beforeStep(Run &run) const override {
    if (run.ratio_iteration < 0.5) this->smoothField(run);
  }
  void printDegree(int voxel, const Match &match) const override {
    printf("s=%d  MaxDegree=%f  DrivingVoxelSimilarity=%f\n", voxel, match.degree,
           match.similarity);
  }

  void smoothField(Run &run) const override { SmoothDeformationField(run.field); }
  // Smooths the field once, and then as many times again as -E asks for. These extra passes apply
  // `rule` and become weaker during a run.
  template <class Rule>
  void smoothWithEdgePreserving(Run &run, Rule rule) const {
    smoothField(run);
    const int times = settings.smoothing.SmoothingTimes;
    if (times <= 0) return;
    puts("\n Edge preserving smoothing ...");
    const auto offsets = calculate_hood_byIncreasingRadius(3);
    rule.factor = 0.75 - 0.25 * run.ratio_iteration * run.ratio_iteration;
    printf("Hierarchical ration in edge-preserving smoothing : %f\n", rule.factor);
    for (int pass = 0; pass < times; pass++) {
      printf("The %dth time ...\n", pass);
      smoothInPlace(run.field, offsets, rule);
    }
    puts("End");
  }

 private:
  Thresholds atStart_;
};
