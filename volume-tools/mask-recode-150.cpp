// Converts a segmentation to an 8-bit mask with the label that the registrations expect, 150.
#include <algorithm>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"

int main(int argc, char **argv) {
  printForHelp("Sets all voxels above 50 to 150 and all others to 0");
  requireArguments(argc, argv, 2, "Usage: \n%s inputImageFile  outputImageFile \n");
  guarded({}, [&] {
    const auto image = readImage<itk::Image<float, 3>>(argv[1]);
    const float *const voxels = image->GetBufferPointer();
    const size_t count = image->GetPixelContainer()->Size();
    // An image whose maximum is 0 gives an empty mask without this warning.
    if (const float max = *std::max_element(voxels, voxels + count); max > 0 && max <= 50)
      warn("%s: no voxel is above 50, so the mask is empty", argv[1]);
    // The order matters: Allocate sizes the buffer from the regions, so they must be set first,
    // and GetBufferPointer is useful only afterwards. CopyInformation carries over spacing, origin
    // and direction.
    const auto mask = itk::Image<unsigned char, 3>::New();
    mask->CopyInformation(image);
    mask->SetRegions(image->GetLargestPossibleRegion());
    mask->Allocate();
    // The limit itself is excluded: 50 becomes 0 and 50.5 becomes 150.
    std::transform(voxels, voxels + count, mask->GetBufferPointer(),
                   [](float voxel) { return voxel > 50 ? 150 : 0; });
    writeImage(argv[2], mask);
  });
  return 0;
}
