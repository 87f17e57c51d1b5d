// Registers all frames of a grey-level series to the first one, matching in both directions.
#include "registration/intensity-series/joint_matching.h"

struct SeriesJointIntensity final : JointMatching {
  SeriesJointIntensity() {
    settings.edges.StartPercent = 0.35f;
    settings.series.fadesLate = true;
    settings.series.holdsFaces = false;
    // Takes the greatest attribute values from the first frame alone, so extremes in later frames
    // do not change how the first frame is normalised.
    measuredByFirstFrame = true;
    sideInLog = "ImgIn_XY";
    slicesInLog = "ImgIn_Z";
  }
  OptionLines options() override {
    return joined({JointMatching::options(), {temporaryOption('N', settings)}});
  }
  void printFieldSettings() const override {
    printf(" OpenDeformationFieldFromLastScale=%d\n", settings.readsPreviousField);
  }
  void printLastSettings() const override {
    if (!settings.OutputTemporayResults) puts(" Will not output temporary warping results.");
    printf("OutputTemporayResults=%d\n", settings.OutputTemporayResults);
  }
};

void registerJointly(const SeriesJointIntensity &rules, Series &series, int resolution) {
  // Flips the lattice once per iteration, ahead of both directions, not once for each.
  rules.advance(series);
  // Smoothing ahead of the matching is limited to the first half: with 50 iterations it runs for i
  // = 0 to 24, since 25 / 50 is not below 0.5.
  if (series.ratio_iteration < 0.5) rules.smoothFields(series);
  AffinDeform3D_InterSubjForward(rules, series, resolution);
  AffinDeform3D_InterSubjBackward(rules, series, resolution);
}

int main(int argc, char **argv) {
  registerSeries<SeriesJointIntensity>(argc, argv, registerJointly);
}
