// Common base of the programs that align each frame of a series to the first one and to
// neighbouring frames.
#pragma once

#include "registration/intensity-series/frame_matching.h"

struct FrameAlignment : SeriesProgram {
  void printSelection(int, int ofAll) const override {
    printf("\n\n *** total focus points: %d ***\n\n", ofAll);
  }
  float mostDriving(float edges) const override { return 1.2 * edges; }

  // Neighbours follow a displacement fully.
  float weight(float, int) const override { return 1; }
  float agreement(const IntensityAttribute &a, const IntensityAttribute &b) const override {
    return seriesSimilarity(a, b);
  }
  bool matches(const IntensityAttribute &source, const IntensityAttribute &moved, float threshold,
               float &) const override {
    return MdlThreshold(moved) && agreement(source, moved) > threshold;
  }
};

// For breast and brain. Edge voxels only match edge voxels, and non-edge voxels only match non-edge
// voxels.
struct TissueAlignment : FrameAlignment {
  bool Oversmooth = false;

  TissueAlignment() { visitsEverySlice = false; }
  OptionLines options() override {
    return joined(
        {FrameAlignment::options(),
         {{'O',
           "never let the pull of -c exceed the displacement found; by default, this limit only "
           "holds in the last fifth of the run",
           &Oversmooth}}});
  }
  void printLastSettings() const override { printf(" Oversmooth=%d\n", Oversmooth); }

  // Ignores the intensities of edge voxels, which depend on where exactly the edge runs.
  float agreement(const IntensityAttribute &a, const IntensityAttribute &b) const override {
    return a.edge && b.edge ? likenessWithoutGrey(a, b) : seriesSimilarity(a, b);
  }
  bool matches(const IntensityAttribute &source, const IntensityAttribute &moved, float threshold,
               float &similarity) const override {
    return sameEdgeClass(source, moved) &&
           FrameAlignment::matches(source, moved, threshold, similarity);
  }
  bool capsSmoothing(float ratio) const override { return ratio > 0.8 || Oversmooth; }

  void printFound(int number, const Visit &visit) const {
    printf("s=%d  MaxDegree=%f  (consideredN=%d)  dfm=%f\n", number, visit.match.degree,
           visit.source, Fvector3dmag(visit.match.displacement));
  }
};

// One step of a program that aligns frames. moveFrames(move) calls move(frame, sources) for each
// frame to align, where `sources` are the frames to compare it with.
template <class Rules, class MoveFrames>
void alignFrames(const Rules &rules, Series &series, int resolution, MoveFrames moveFrames) {
  if (series.ratio_iteration < 0.5) rules.smoothFields(series);
  const StepPlan<Rules> plan(rules, series, resolution);
  rules.advance(series);
  int number = 0;
  moveFrames([&](int frame, const std::vector<Source> &sources) {
    reportVisits(rules, moveFrame(series, plan, frame, sources), number);
  });
  rules.smoothAfterStep(series);
}

// Aligns each frame to the first one and to the frame before it.
template <class Rules>
void alignForward(const Rules &rules, Series &series, int resolution) {
  alignFrames(rules, series, resolution, [&](auto move) {
    for (int t = 1; t < series.frames(); t++) move(t, {{0, 0}, {t - 1, 1}});
  });
}
