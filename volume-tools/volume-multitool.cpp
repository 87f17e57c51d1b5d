// The volume multitool.
#include "volume-tools/multitool/multitool.h"

int main(int argc, char **argv) {
  MultitoolBuild build;
  build.name = PROGRAM;
  build.usageSides = "\t -x <int>               : Image size in x and y, default 256\n";
  build.usageShapeSmoothing =
      "\t -p <float, int, int>   : blur 3D image by shape-based Guassian filter (1.0) and "
      "smoothing "
      "time (2), with strongness of intensity to focus (6=20/3). Here, the boundary voxels will "
      "not "
      "blurred by bacground\n";
  build.usageSampling =
      "\t -S <float, float, int> : smaple down image at rate sx,sz,image_size(i.e. 256)\n";
  build.usageOffset =
      "\n\t -F <int>               : Increase a certain value for each non-zero voxel; default: "
      "0\n"
      "\t -T <int>,<int>,<int>   : print the vector at this voxel of a field of 128x128x61\n";
  build.hasOffsetAndProbe = true;
  build.hasSeparateSides = false;
  build.hasFocus = true;
  build.showsRows = true;
  build.showsSizes = false;
  build.levelFactor = 1.5f;
  build.reflectHeading = "Reflect 3D image by y=image_size/2.";
  return runMultitool(argc, argv, build);
}
