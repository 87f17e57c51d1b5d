// Registers the frames of a grey-level brain series to the first frame.
#include "registration/intensity-series/frame_alignment.h"

struct SeriesAlignCerebrum final : TissueAlignment {
  SeriesAlignCerebrum() { settings.edges.StartPercent = 0.3f; }
};

int main(int argc, char **argv) {
  registerSeries<SeriesAlignCerebrum>(argc, argv, alignForward<SeriesAlignCerebrum>);
}
