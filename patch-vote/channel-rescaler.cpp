// Rescales the intensities of an image linearly to the range 0 to 255. Input and output may be the
// same file.
#include <itkRescaleIntensityImageFilter.h>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp("The result has float voxels");
  requireArguments(argc, argv, 2,
                   "Missing parameters. \nUsage: \n%s inputImageFile outputImageFile\n", 255);
  guarded({"ExceptionObject caught !", stdout, 255}, [&] {
    using Image = itk::Image<float, 3>;
    const auto rescale = itk::RescaleIntensityImageFilter<Image, Image>::New();
    rescale->SetInput(readImage<Image>(argv[1]));
    rescale->SetOutputMinimum(0);
    rescale->SetOutputMaximum(255);
    rescale->Update();
    writeImage(argv[2], rescale->GetOutput());
  });
  return 0;
}
