// Moves an image as its landmarks move onto those of another image, and puts it on that grid.
#include <itkNearestNeighborInterpolateImageFunction.h>
#include <itkResampleImageFilter.h>
#include <itkTranslationTransform.h>

#include <iostream>

#include "libimage/guard.h"
#include "libimage/image_files.h"
#include "patch-vote/arguments.h"
#include "patch-vote/point_alignment.h"

using Image = itk::Image<float, 3>;

// The resampling looks back from the new place to the old one. The shift counts voxels along the
// image's own axes.
static itk::Vector<double, 3> lookBack(const Image &moving, const std::array<double, 3> &shift) {
  itk::Vector<double, 3> alongAxes;
  for (int d = 0; d < 3; d++) alongAxes[d] = -shift[d] * moving.GetSpacing()[d];
  return moving.GetDirection() * alongAxes;
}

int main(int argc, char **argv) {
  requireArguments(argc, argv, 5,
                   "Arguments Missing. \nUsage:  surface-shift-intensity   fixedPointsFile  "
                   "movingPointsFile fixImage movingImage outputImage\n");
  const Alignment alignment = alignPoints(argv[1], argv[2]);
  guarded({}, [&] {
    const Image::Pointer fixed = readImage<Image>(argv[3]), moving = readImage<Image>(argv[4]);
    const auto transform = itk::TranslationTransform<double, 3>::New();
    transform->Translate(lookBack(*moving, alignment.shift));
    std::cout << transform->GetParameters() << "\n"
              << moving->GetDirection() << "\n"
              << fixed->GetDirection() << "\n"
              << fixed->GetOrigin() << "\n"
              << moving->GetOrigin() << std::endl;

    const auto resample = itk::ResampleImageFilter<Image, Image>::New();
    resample->SetInput(moving);
    resample->SetTransform(transform);
    if (NEAREST)
      resample->SetInterpolator(itk::NearestNeighborInterpolateImageFunction<Image>::New());
    resample->SetSize(fixed->GetLargestPossibleRegion().GetSize());
    resample->SetOutputOrigin(moving->GetOrigin());
    resample->SetOutputSpacing(fixed->GetSpacing());
    resample->SetOutputDirection(moving->GetDirection());
    resample->Update();
    writeImage(argv[5], resample->GetOutput());
  });
  return 0;
}
