// Registers the frames of a grey-level breast series to the first frame. Voxels stay in their
// slices.
#include "registration/intensity-series/frame_alignment.h"

struct SeriesAlignMamma final : TissueAlignment {
  SeriesAlignMamma() {
    sliceProportion = 4;
    edgesAcrossSlices = false;
    settings.series.withinSlices = true;
  }
  Candidates candidates(int reach, int increment) const override {
    return shortestFirst(candidatesInPlane(reach, increment));
  }
};

int main(int argc, char **argv) {
  registerSeries<SeriesAlignMamma>(argc, argv, alignForward<SeriesAlignMamma>);
}
