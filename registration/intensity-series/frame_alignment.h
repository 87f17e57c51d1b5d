// What the programs have in common that move every frame of a series by the first one and by its
// neighbours.
#pragma once

#include "registration/intensity-series/frame_matching.h"

struct FrameAlignment : SeriesProgram {
  void printSelection(int, int ofAll) const override {
    printf("\n\n *** total focus points: %d ***\n\n", ofAll);
  }
  float mostDriving(float edges) const override { return 1.2 * edges; }

  // Neighbours follow a displacement whole.
  float weight(float, int) const override { return 1; }
  float agreement(const IntensityAttribute &a, const IntensityAttribute &b) const override {
    return seriesSimilarity(a, b);
  }
  bool matches(const IntensityAttribute &source, const IntensityAttribute &moved, float threshold,
               float &) const override {
    return MdlThreshold(moved) && agreement(source, moved) > threshold;
  }
};

// Breast and brain: nothing is moved onto the other side of an edge.
struct TissueAlignment : FrameAlignment {
  bool Oversmooth = false;

  TissueAlignment() { visitsEverySlice = false; }
  OptionLines options() override {
    return joined(
        {FrameAlignment::options(),
         {{'O', "smooth a voxel no more than it moves, all through the run and not only late",
           &Oversmooth}}});
  }
  void printLastSettings() const override { printf(" Oversmooth=%d\n", Oversmooth); }

  // The grey value of an edge voxel depends on where exactly the edge runs.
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

// A step of such a program. moveFrames(move) calls move(frame, sources) for each movement.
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

// Each frame by the first one, and by the frame before it.
template <class Rules>
void alignForward(const Rules &rules, Series &series, int resolution) {
  alignFrames(rules, series, resolution, [&](auto move) {
    for (int t = 1; t < series.frames(); t++) move(t, {{0, 0}, {t - 1, 1}});
  });
}
