// Registers a sequence of segmented subject volumes to one of segmented model volumes. How far the
// previous run's displacements are converted to the finer voxels is a setting.
#include "registration/tissue-series/brain_sequence.h"

struct SeriesPair final : BrainSequence {
  static constexpr char usage[] = BRAIN_SEQUENCE_USAGE
      "\t -G                     : make GM-VN edge and WM-VN have same labels\n" CONFIDENCE_USAGE
      "\t -X <int>               : image size on x and y dimensions, default: 256\n";

  std::vector<Option> options() override {
    return BrainSequence::options() +
           std::vector<Option>{
               {'E', &settings.smoothing.SmoothingTimes},
               {'G', [&] { settings.smoothing.GMVN_EDGE = tissue::whiteNextToVentricle; }},
               {'C', &settings.ConfidenceOnLastDeformation},
           };
  }
  void printFurtherSettings() const override {
    if (settings.smoothing.GMVN_EDGE == tissue::whiteNextToVentricle)
      puts("same VN edge signs for WM and GM");
    printf(" ConfidenceOnLastDeformation=%f\n", settings.ConfidenceOnLastDeformation);
  }
};

int main(int argc, char **argv) {
  return registerSequence<SeriesPair>(PROGRAM, argc, argv);
}
