// Registers a sequence of segmented subject volumes to one of segmented model volumes.
#include "registration/tissue-series/brain_sequence.h"

struct SequenceWarp final : BrainSequence {
  static constexpr char usage[] = BRAIN_SEQUENCE_USAGE
      "\t -E <int>               : extra times for smoothing deformation fields; default: 0\n"
      "\t -C                     : Correspondences among rigidly-aligned subjects are not "
      "required; default: required\n"
      "\t -X <int>               : image size on x and y dimensions, default: 256\n";

  std::vector<Option> options() override {
    return BrainSequence::options() + std::vector<Option>{edgeSmoothingOption(settings.smoothing),
                                                          {'C', &smoothing.NoCorrespondence}};
  }
  void printFurtherSettings() const override {
    puts(smoothing.NoCorrespondence
             ? "no correspondences for rigidly-transformed images used (fsl?)"
             : "need correspondences for rigidly-transformed images");
  }

  // After much smoothing at the rate before, half of its displacements keep their length.
  float confidence() const override {
    return settings.smoothing.SmoothingTimes > SmoothingSettings::OverSmoothTimes ? 0.5f : 0;
  }
  void smoothAfterStep(Sequence &sequence) const override {
    SequenceProgram::smoothAfterStep(sequence);
    if (settings.smoothing.SmoothingTimes > 0)
      SmoothDeformationField_edgePreseving(smoothed(sequence), smoothing, settings.smoothing);
  }
};

int main(int argc, char **argv) {
  return registerSequence<SequenceWarp>(PROGRAM, argc, argv);
}
