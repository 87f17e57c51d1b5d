// Registers the frames of a heart cycle to the first one.
#include "registration/intensity-series/frame_alignment.h"

struct SeriesAlignHeart final : FrameAlignment {
  SeriesAlignHeart() {
    settings.iterations = 25;
    settings.Deform_RATE = 0.05f;
    settings.MatchingDegreeOfMdlOnImgEdge = 0.1f;
    settings.edges.CannyGuassianSigma = 1.1;
    settings.series.ends = Ends::cyclic;
  }
  bool capsSmoothing(float) const override { return false; }
  void printFound(int number, const Visit &visit) const {
    printf("s=%d  MaxDegree=%f  (consideredN=%d)\n", number, visit.match.degree, visit.source);
  }
};

// Through the cycle and back: each frame by the one before it, early in the run also by the first
// one, and then by the one behind it.
void alignCycle(const SeriesAlignHeart &rules, Series &series, int resolution) {
  alignFrames(rules, series, resolution, [&](auto move) {
    const int frames = series.frames();
    for (int t = 1; t < frames; t++) {
      std::vector<Source> sources = {{t - 1, 1}};
      if (series.ratio_iteration < rules.settings.XYZres) sources.insert(sources.begin(), {0, 0});
      move(t, sources);
    }
    for (int t = frames - 2; t > 0; t--) move(t, {{t + 1, 1}});
    if (frames > 1) move(frames - 1, {{0, 1}});
  });
}

int main(int argc, char **argv) {
  registerSeries<SeriesAlignHeart>(argc, argv, alignCycle);
}
