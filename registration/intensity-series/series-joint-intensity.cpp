// Registers all frames of a grey-level series to the first one, forward and backward.
#include "registration/intensity-series/joint_matching.h"

struct SeriesJointIntensity final : JointMatching {
  static constexpr char usage[] =
      SERIES_USAGE("0.070", "default 50", "0.75",
                   "0.26") "\t -O                     : Don't output temporary warping results\n";

  SeriesJointIntensity() {
    settings.edges.StartPercent = 0.35f;
    settings.series.fadesLate = true;
    settings.series.holdsFaces = false;
    measuredByFirstFrame = true;
    sideInLog = "ImgIn_XY";
    slicesInLog = "ImgIn_Z";
  }
  std::vector<Option> options() override {
    return JointMatching::options() +
           std::vector<Option>{{'N', &settings.OutputTemporayResults, false}};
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
  rules.advance(series);
  if (series.ratio_iteration < 0.5) rules.smoothFields(series);
  AffinDeform3D_InterSubjForward(rules, series, resolution);
  AffinDeform3D_InterSubjBackward(rules, series, resolution);
}

int main(int argc, char **argv) {
  return registerSeries<SeriesJointIntensity>(argc, argv, registerJointly);
}
