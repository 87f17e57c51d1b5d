// Converts a segmentation to an 8-bit mask with the label that the registrations expect, 150.
#include <algorithm>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  requireArguments(argc, argv, 2, "Usage: \n%s inputImageFile  outputImageFile \n");
  guarded({}, [&] {
    const auto image = readImage<itk::Image<float, 3>>(argv[1]);
    const auto mask = itk::Image<unsigned char, 3>::New();
    mask->CopyInformation(image);
    mask->SetRegions(image->GetLargestPossibleRegion());
    mask->Allocate();
    std::transform(image->GetBufferPointer(),
                   image->GetBufferPointer() + image->GetPixelContainer()->Size(),
                   mask->GetBufferPointer(), [](float voxel) { return voxel > 50 ? 150 : 0; });
    writeImage(argv[2], mask);
  });
  return 0;
}
