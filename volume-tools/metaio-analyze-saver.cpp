// Converts an image file to the format given by the ending of the new name.
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "The ending of the new name selects the format: .nii or .nii.gz (NIfTI), .mha or .mhd "
      "(MetaImage), .hdr or .img (Analyze, which does not store position and orientation). The "
      "result has float voxels");
  requireArguments(argc, argv, 2, "Usage: \n%s inputImageFile  outputImageFile \n");
  guarded({}, [&] { writeFloatImage(argv[2], readFloatImage<3>(argv[1])); });
  return 0;
}
