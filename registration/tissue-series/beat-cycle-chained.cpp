// Registers every frame of a heart cycle to the one before it, and the first frame to the last. The
// fields therefore map each frame to the next one.
#include "registration/tissue-series/heart_cycle.h"

struct ChainedCycle final : HeartCycle {
  static constexpr bool movesAffinely = false;

  ChainedCycle() : HeartCycle("that frame to the next one, or of the last frame to the first") {
    settings.series.Laplacian_SmoothCoeff_Temporal = 0.1f;
    settings.series.SmoothingTimes = 0;
  }
  FrameFile modelFile(const std::string &prefix, int t) const override {
    return frameFile(prefix, t + 1);
  }
  FrameFile subjectFile(const std::string &prefix, int t) const override {
    return frameFile(prefix, (t + 1) % settings.t_size + 1);
  }
  void smoothFields(Sequence &sequence) const override {
    smoothMotion(sequence.fields(), settings.series);
  }
};

int main(int argc, char **argv) {
  registerSequence<ChainedCycle>(PROGRAM, argc, argv);
}
