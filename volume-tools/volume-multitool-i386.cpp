// An older version of the volume multitool, for slices that need not be square.
#include "volume-tools/multitool/multitool.h"

int main(int argc, char **argv) {
  MultitoolBuild build;
  build.hasOffsetAndProbe = false;
  build.hasSeparateSides = true;
  build.hasFocus = false;
  build.showsRows = false;
  build.showsSizes = true;
  build.levelFactor = 2.5f;
  build.reflectHeading = "Reflect 3D image by y=image_ySize/2.";
  build.edgeLog = {"\n%c dimension\n", ".", 10, "\n"};
  build.edgeGap = "\n";
  return runMultitool(argc, argv, build);
}
