// Registers a sequence of segmented subject volumes to one of segmented model volumes.
#include "registration/tissue-series/brain_sequence.h"

struct SequenceWarp final : BrainSequence {
  OptionLines options() override {
    return joined(
        {without("C", BrainSequence::options()),
         {edgeSmoothingOption(settings.smoothing),
          {'C',
           "do without the fields to the next frame, Field.1.img.RigSubj1ToNext and so on, "
           "which -s 1 needs",
           &smoothing.NoCorrespondence}}});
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
  registerSequence<SequenceWarp>(PROGRAM, argc, argv);
}
