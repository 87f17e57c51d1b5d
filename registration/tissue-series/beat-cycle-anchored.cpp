// Registers every frame of a heart cycle to the first one.
#include "lib/volume/extent.h"
#include "registration/tissue-series/heart_cycle.h"

// The model is the first frame for every t and the subject is frame t + 1, so at t = 0 the first
// frame is registered to itself. beforeIterations() has to run before smoothFields(), which also
// uses the differences stored there.
struct AnchoredCycle final : HeartCycle {
  static constexpr bool bestMatches = true;

  AnchoredCycle() : HeartCycle("the first frame to that frame") {
    settings.smoothFactor = 0.5f;
    settings.series.ends = Ends::cyclic;
    coarsestSeparateFields = 4;
    goodEnough = 0.9f;
  }
  OptionLines options() override {
    return joined({HeartCycle::options(), {adaptiveOption('A', settings.series)}});
  }
  void printSettings() const override {
    HeartCycle::printSettings();
    printf(" AdaptiveSmoothing=%d\n", settings.series.AdaptiveSmoothing);
  }
  FrameFile modelFile(const std::string &prefix, int t) const override {
    // The path is the same for every t, so SequenceRun, which stores volumes by path, reads this
    // frame once. The number t + 1 only tells the log lines apart.
    return {prefix + "1", t + 1};
  }
  FrameFile subjectFile(const std::string &prefix, int t) const override {
    return frameFile(prefix, t + 1);
  }

  // Removes boundaries on the faces of the content's bounding box, where the content may be cut
  // off.
  void limitEdges(Volume<ImgAttribute> &attributes) const override {
    // SequenceRun::describe() can call this several times for one volume. The box depends on Tiss
    // alone, which is not changed here, so a repeated call clears the same voxels.
    const Extent box = extentWhere(attributes, 10000000, -10000000,
                                   [](const ImgAttribute &a) { return a.Tiss != 0; });
    printf("min=(%d,%d,%d)  max=(%d,%d,%d)\n", box.min.x, box.min.y, box.min.z, box.max.x,
           box.max.y, box.max.z);
    // Whole planes through the volume are cleared: with box.min.z = 3, all of slice 3.
    auto isFace = [](int at, int min, int max) { return at == min || at == max; };
    for (int k = 0; k < attributes.slices(); k++)
      for (int i = 0; i < attributes.rows(); i++)
        for (int j = 0; j < attributes.columns(); j++)
          if (isFace(k, box.min.z, box.max.z) || isFace(i, box.min.x, box.max.x) ||
              isFace(j, box.min.y, box.max.y))
            attributes[k][i][j].Edge = 0;
  }
  // If the frames contain no white matter, Geom carries no information and is set to 127 at all
  // boundaries.
  void completeDescription(const std::vector<Volume<ImgAttribute> *> &frames,
                           const Margins &margins) const override {
    // Voxels in the margins are neither counted nor changed.
    auto forInner = [&](auto use) {
      for (Volume<ImgAttribute> *frame : frames)
        for (int k = margins.slices; k < frame->slices() - margins.slices; k++)
          for (int i = margins.inSlice; i < frame->rows() - margins.inSlice; i++)
            for (int j = margins.inSlice; j < frame->columns() - margins.inSlice; j++)
              use((*frame)[k][i][j]);
    };
    int TotalWMvolInImage = 0;
    forInner([&](const ImgAttribute &a) { TotalWMvolInImage += a.Tiss == tissue::whiteMatter; });
    printf("\nTotalWMvolInImage=%d\n\n", TotalWMvolInImage);
    // One white voxel in any of the frames is enough to keep Geom in all of them.
    if (TotalWMvolInImage > 0) return;
    forInner([](ImgAttribute &a) {
      if (a.Edge) a.Geom = 127;
    });
  }

  void beforeIterations(Sequence &sequence) override {
    if (!settings.readsPreviousField) {
      // The fields are 0, so there are no differences. The call only prints a line for the log.
      calculate_hood_byIncreasingRadius(3);
      return;
    }
    // This has to be measured now, while the fields still hold the result of the previous run.
    initialDifferences_ = DifferenceOfInitialDeformationFieldFromLastResolution(sequence.fields());
  }
  int searchRadius(float ratio) const override {
    return std::max(4, HeartCycle::searchRadius(ratio));
  }
  // Tries the smallest displacements first.
  Candidates candidates(int reach, int increment) const override {
    return candidatesByShell(reach, increment);
  }
  void printUpdate(int voxels, int voxel, const Match &match) const override {
    const Fvector3d &d = match.displacement;
    // A degree of exactly 10000 marks a displacement that came from a force; `break` is then
    // printed as 0.
    const bool byForce = match.degree == 10000;
    printf("%d->   OL(%d)=%f: (%f,%f,%f)  <- break=%d\n", voxels, voxel, match.degree, d.x, d.y,
           d.z, !byForce && match.goodEnough);
  }

  void printFurtherSmoothing() const override { puts("\n\nAdaptive smoothing ..."); }
  void smoothFields(Sequence &sequence) const override {
    SmoothDeformationField(sequence.fields(), sequence.models(), sequence.ratio_iteration,
                           settings.series, initialDifferences_);
  }

 private:
  // Empty if no previous fields are read, otherwise one volume for each frame.
  std::vector<Volume<Fvector3d>> initialDifferences_;
};

int main(int argc, char **argv) {
  registerSequence<AnchoredCycle>(PROGRAM, argc, argv);
}
