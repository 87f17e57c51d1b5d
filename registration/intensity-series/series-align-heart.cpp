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

// Goes through the cycle forwards and then backwards. Forwards, each frame is aligned to the one
// before it and also to the first one (late in runs with -s below 1, only to the one before it).
// Backwards, each frame is aligned to the one after it. The last frame is followed by the first.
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
