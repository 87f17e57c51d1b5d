// Registers a sequence of segmented subject volumes to one of segmented model volumes. How far the
// previous run's displacements are converted to the finer voxels is a setting.
#include "registration/tissue-series/brain_sequence.h"

struct SeriesPair final : BrainSequence {
  OptionLines options() override {
    return joined({BrainSequence::options(),
                   {{'G', "grey matter next to ventricle counts like white matter there",
                     [&] { settings.smoothing.GMVN_EDGE = tissue::whiteNextToVentricle; }},
                    Option('E', &settings.smoothing.SmoothingTimes)}});
  }
  void printFurtherSettings() const override {
    if (settings.smoothing.GMVN_EDGE == tissue::whiteNextToVentricle)
      puts("same VN edge signs for WM and GM");
    printf(" ConfidenceOnLastDeformation=%f\n", settings.ConfidenceOnLastDeformation);
  }
};

int main(int argc, char **argv) {
  registerSequence<SeriesPair>(PROGRAM, argc, argv);
}
