// Registers a sequence of segmented subject volumes to a sequence of segmented model volumes.
#include "registration/tissue-series/brain_sequence.h"

struct SequenceWarp final : BrainSequence {
  SequenceWarp() { settings.finerRun = "-F"; }
  OptionLines options() override {
    return joined(
        {without("CU", BrainSequence::options()),
         {edgeSmoothingOption(settings.smoothing),
          {'U', "not recommended: with -F, displacements stay too short on the finer grid",
           &settings.InitialUpdate},
          {'C',
           "recommended in all runs: smooth over time at fixed voxel positions. Without -C, you "
           "need fields that map each frame of the subject to the one before "
           "(Field.1.img.RigSubj1ToNext maps frame 2 to frame 1, and so on), and only -s 1 smooths "
           "over time",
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
