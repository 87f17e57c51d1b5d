// Registers a grey-level subject volume to a grey-level model volume by local grey statistics and
// edges.
#include "registration/intensity-pair/grey_pair.h"

struct EdgesPair final : GreyPair {
  static constexpr char usage[] = GREY_PAIR_USAGE;

  Volume<ImgAttribute> computeAttributes(const Volume<unsigned char> &grey, int radius,
                                         IntensityThresholds &thresholds) override {
    auto attributes = attributesWith(&ImgAttribute::Tiss, grey);
    puts("Compute geometric features for each edge voxel.");
    const VoxelProportions proportions = {1, 1, 1.5};
    const Margins margins = marginsOf(radius, proportions);
    describeGreyValues(attributes, describingBall(radius, proportions), margins);
    const auto strengths = Cubic_edgeDetectionBythree2DcannyMethod(grey, CannyGuassianSigma);
    setByte(attributes, &ImgAttribute::CSFBG, strengths);
    thresholds.CannyMinimalRequiredEdgeValue =
        weakestEdgeKept(histogramOf(strengths), PercentOfLowCannyEdge);
    normaliseAttributes(attributes, margins, greatestOfModel(attributes, margins));
    SearchThresholdForObtainingTopXPercentOfDrivingVoxels({&attributes}, thresholds, StartPercent);
    return attributes;
  }

  void smoothAfterStep(Run &run) const override {
    smoothWithEdgePreserving(
        run, StrongEdgesHeld{{{}, run.model}, settings.smoothing.SmoothingTimes > 1});
  }

 private:
  // Several passes almost hold the strongest edges.
  struct StrongEdgesHeld : GreyVoxels {
    bool hold;

    Lanes step(size_t voxel, Lanes toMean) const {
      const Lanes step = toMean * factor;
      if (!hold || model.data()[voxel].CSFBG < 200) return step;
      return toLanes(shortened(toVector(step), 0.0001f));
    }
  };
};

int main(int argc, char **argv) {
  return PairRegistration<EdgesPair>().run(argc, argv);
}
