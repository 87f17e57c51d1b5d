// What the registrations have in common that are driven by edges of intensities or tensors: the
// older search under stricter thresholds, and a share of driving voxels that grows in the course of
// a run.
#pragma once

#include "registration/engine/edge_volumes.h"
#include "registration/engine/pair_registration.h"
#include "registration/engine/similarity.h"

#define START_USAGE                                                                       \
  "\t -P <float>             : The starting percent of driving voxles in non-zero voxel " \
  "(0.1~0.5); default: 0.10\n"

#define EDGE_USAGE                                                                             \
  "\t -M <float>             : percentage of weak Canny edges, to be discard for driving "     \
  "defromation; default: 0.25\n"                                                               \
  "\t -G <float>             : Gaussian standard deviation for Canny edge detector; default: " \
  "1.5\n"

// Edges of driving voxels differ by less than this, given the least similarity asked for.
inline float edgeDifference(float threshold) {
  return 255 * (1.0 - threshold);
}

template <class Attribute, class Voxel = unsigned char>
struct EdgeDrivenPair : RasterSearch<PairProgram<Attribute, Voxel>> {
  using Base = PairProgram<Attribute, Voxel>;
  using Base::settings;
  using typename Base::Run;

  float StartPercent, PercentOfLowCannyEdge;
  float leastStartPercent = 0.1f;
  float MaxPercentOfAllowedDrivingVoxels = 0.65f;
  double CannyGuassianSigma = 1.5;
  float CurrentRequirePercent = 0;

  EdgeDrivenPair(float startPercent, float percentOfLowCannyEdge)
      : StartPercent(startPercent), PercentOfLowCannyEdge(percentOfLowCannyEdge) {
    Base::beyondVolume = 0;
  }

  std::vector<Option> edgeOptions() {
    return {
        {'E', &settings.smoothing.SmoothingTimes},
        {'N', &settings.UsingForcesFromObject, false},
        {'U', &settings.InitialUpdate},
        {'X', &settings.Img_XY, 1},
        followedBy({'C', &settings.ConfidenceOnLastDeformation},
                   [&] { settings.InitialUpdate = true; }),
        followedBy({'P', &StartPercent},
                   [&] { StartPercent = std::clamp(StartPercent, leastStartPercent, 0.5f); }),
        followedBy({'G', &CannyGuassianSigma}, [&] { requireEdgeSigma('G', CannyGuassianSigma); }),
        {'M', &PercentOfLowCannyEdge},
    };
  }
  void printEdgeSettings() const {
    printf(" ConfidenceOnLastDeformation=%f\n", settings.ConfidenceOnLastDeformation);
    printf(" StartPercent=%f\n", StartPercent);
    printf(" CannyGuassianSigma=%f\n", CannyGuassianSigma);
    printf(" PercentOfLowCannyEdge=%f\n", PercentOfLowCannyEdge);
  }

  // The attributes describe balls of this radius.
  int attributeRadius() const {
    const int radius = this->ballRadius(3);
    printf("scale=%d\n", radius);
    return radius;
  }

  // Lowers the model's thresholds until CurrentRequirePercent of the voxels drive. Of the least
  // edge strengths that were found at the start, `edgeShare` still holds.
  virtual void lowerThresholds(const Run &run, double edgeShare) = 0;
  void relaxSelection(const Run &run) override {
    const double r = run.ratio_iteration;
    CurrentRequirePercent = std::min(float(r * r * (1.0 - StartPercent) + StartPercent),
                                     MaxPercentOfAllowedDrivingVoxels);
    lowerThresholds(run, 1 - std::pow(r, 16));
  }

  float threshold(float ratio) const override { return (1 - ratio) * 0.6 + 0.2; }
  void beforeStep(Run &run) const override {
    if (run.ratio_iteration < 0.5) this->smoothField(run);
  }
  void smoothField(Run &run) const override { SmoothDeformationField(run.field); }
  void printDegree(int voxel, const Match &match) const override {
    printf("s=%d  MaxDegree=%f  DrivingVoxelSimilarity=%f\n", voxel, match.degree, match.remark);
  }
};

// Passes over the voxels that a rule changes, weaker as the ratio of iterations done grows.
template <class Rule>
void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field, float ratio, int times,
                                              Rule rule) {
  puts("\n Edge preserving smoothing ...");
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  rule.factor = 0.75 - 0.25 * ratio * ratio;
  printf("Hierarchical ration in edge-preserving smoothing : %f\n", rule.factor);
  for (int pass = 0; pass < times; pass++) {
    printf("The %dth time ...\n", pass);
    smoothInPlace(field, offsets, rule);
  }
  puts("End");
}
