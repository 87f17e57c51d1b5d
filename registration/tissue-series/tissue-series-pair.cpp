// Registers a sequence of segmented subject volumes to a sequence of segmented model volumes.
// Option -C sets how much of the previous run's displacements is rescaled to the finer grid.
#include "registration/tissue-series/brain_sequence.h"

struct SeriesPair final : BrainSequence {
  SeriesPair() {
    files +=
        "\n\tSmoothing over time is only done with -s 1, and requires bare field files that map "
        "each frame of the subject to the one before: Field.1.img.RigSubj1ToNext maps frame 2 to "
        "frame 1, and so on. If the frames are aligned, these files may contain only zeros.";
  }
  OptionLines options() override {
    return joined({BrainSequence::options(),
                   {{'G', "treat grey and white matter alike where they border on ventricles",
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
