// The multitool in an older form, whose slices need not be square.
#include "volume-tools/multitool/multitool.h"

int main(int argc, char **argv) {
  MultitoolBuild build;
  build.name = PROGRAM;
  build.usageSides = "\t -x <int>,<int>         : Image size in x,y, default x:256, y:256\n";
  build.usageShapeSmoothing =
      "\t -p <float, int>        : blur 3D image by shape-based Guassian filter (1.0) and "
      "smoothing "
      "time (2). Here, the boundary voxels will not blurred by bacground\n";
  build.usageSampling = "\t -S <float, float>      : smaple down image at rate sx,sz(i.e. 256)\n";
  build.usageOffset = "";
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
