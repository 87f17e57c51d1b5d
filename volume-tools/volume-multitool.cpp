// The volume multitool, for square slices.
#include "volume-tools/multitool/multitool.h"

// Fills in the switches of a MultitoolBuild and leaves the work to runMultitool, whose result
// becomes the exit status.
int main(int argc, char **argv) {
  MultitoolBuild build;
  build.hasOffsetAndProbe = true;
  build.hasSeparateSides = false;
  build.hasFocus = true;
  build.showsRows = true;
  build.showsSizes = false;
  build.levelFactor = 1.5f;
  build.reflectHeading = "Reflect 3D image by y=image_size/2.";
  return runMultitool(argc, argv, build);
}
