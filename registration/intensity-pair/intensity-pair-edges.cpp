// Registers a grey-level subject volume to a grey-level model volume by edges and local intensity
// statistics.
#include "lib/volume/plane_edges.h"
#include "registration/intensity-pair/grey_pair.h"

// Selects driving voxels by edge strength and local grey-level statistics. The model must be
// described before the subject, whose attributes are normalised by the model's maxima.
struct EdgesPair final : GreyPair {
  Volume<IntensityAttribute> computeAttributes(const Volume<unsigned char> &grey, int radius,
                                               Role role,
                                               IntensityThresholds &thresholds) override {
    auto attributes = attributesWith(&IntensityAttribute::grey, grey);
    puts("Compute geometric features for each edge voxel.");
    const EdgeSettings &edges = settings.edges;
    const VoxelProportions proportions = {1, 1, 1.5};
    // Slices count as 1.5 times as far apart as rows, so radius 7 gives margins of 4 slices and 7
    // voxels within a slice.
    const Margins margins = marginsOf(radius, proportions);
    describeGreyValues(attributes, describingBall(radius, proportions), margins);
    const auto strengths = Cubic_edgeDetectionBythree2DcannyMethod(grey, edges.CannyGuassianSigma);
    setByte(attributes, &IntensityAttribute::edge, strengths);
    thresholds.CannyMinimalRequiredEdgeValue =
        weakestEdgeKept(countValues(strengths), edges.PercentOfLowCannyEdge);
    normaliseAttributes(attributes, margins, greatestOfModel(attributes, margins, role));
    // This search must follow normalisation, so that the thresholds fit the values they are later
    // compared with. It also needs the minimum edge strength set above.
    SearchThresholdForObtainingTopXPercentOfDrivingVoxels({&attributes}, thresholds,
                                                          edges.StartPercent);
    return attributes;
  }

  void smoothAfterStep(Run &run) const override {
    // The empty braces leave the factor at its default, because smoothWithEdgePreserving sets it
    // from the progress of the run before its first pass.
    smoothWithEdgePreserving(
        run, StrongEdgesHeld{{{}, run.model}, settings.smoothing.SmoothingTimes > 1});
  }

 private:
  // With -E 2 or more, the extra smoothing passes hardly change displacements on the strongest
  // edges.
  struct StrongEdgesHeld : GreyVoxels {
    bool hold;

    Lanes step(size_t voxel, Lanes toMean) const {
      const Lanes step = toMean * factor;
      // Edge strengths of 200 and more are held. The inherited changes() still excludes background
      // voxels, whether hold is set or not.
      if (!hold || model.data()[voxel].edge < 200) return step;
      return toLanes(shortened(toVector(step), 0.0001f));
    }
  };
};

int main(int argc, char **argv) {
  PairRegistration<EdgesPair>().run(argc, argv);
}
