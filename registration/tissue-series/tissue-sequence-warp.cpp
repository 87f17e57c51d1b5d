// Registers a sequence of segmented subject volumes to a sequence of segmented model volumes.
#include "registration/tissue-series/brain_sequence.h"

struct SequenceWarp final : BrainSequence {
  SequenceWarp() { settings.besidePreviousField = ""; }
  OptionLines options() override {
    return joined(
        {without("C", BrainSequence::options()),
         {edgeSmoothingOption(settings.smoothing),
          {'C',
           "smooth over time at fixed voxel positions; without -C, smoothing over time follows the "
           "subject's motion, is only done with -s 1, and requires a field from each frame to the "
           "next: Field.1.img.RigSubj1ToNext, Field.1.img.RigSubj2ToNext and so on",
           &smoothing.NoCorrespondence}}});
  }
  void printFurtherSettings() const override {
    puts(smoothing.NoCorrespondence
             ? "no correspondences for rigidly-transformed images used (fsl?)"
             : "need correspondences for rigidly-transformed images");
  }

  // With more than OverSmoothTimes edge-preserving passes, half of each displacement in the
  // previous fields is rescaled to the new grid. Otherwise displacements keep their length in
  // voxels.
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
