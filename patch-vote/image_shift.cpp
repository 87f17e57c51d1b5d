/*
 * Moves an image by resampling it with ITK. The shift in voxels becomes a translation in physical
 * space, and the resampler uses it to find the place in the moving image from which each output
 * voxel is read.
 */
#include "patch-vote/image_shift.h"

#include <itkNearestNeighborInterpolateImageFunction.h>
#include <itkResampleImageFilter.h>
#include <itkTranslationTransform.h>

#include <iostream>

#include "lib/image/image_files.h"

using Image = itk::Image<float, 3>;

// Returns the translation in millimetres. It is negated because ITK maps positions of the output
// back to the input.
static itk::Vector<double, 3> lookBack(const Image &moving, const std::array<double, 3> &shift) {
  // The shift is scaled along the image axes first and rotated into physical space afterwards, as
  // the spacing belongs to the axes. A shift of 2 columns of 0.5 mm becomes -1 mm along the first
  // axis.
  itk::Vector<double, 3> alongAxes;
  for (int d = 0; d < 3; d++) alongAxes[d] = -shift[d] * moving.GetSpacing()[d];
  return moving.GetDirection() * alongAxes;
}

void shiftImage(const std::array<double, 3> &shift, const std::string &fixedName,
                const std::string &movingName, const std::string &outputName, bool nearest) {
  const Image::Pointer fixed = readImage<Image>(fixedName), moving = readImage<Image>(movingName);
  const auto size = moving->GetSpacing();
  // Tolerates a difference of 0.1 percent of the length of the spacing vector. Beyond that, the
  // program only warns and continues.
  if ((fixed->GetSpacing() - size).GetNorm() > 0.001 * size.GetNorm())
    std::cerr << movingName << ": the voxel size differs from " << fixedName
              << ", so the landmarks may not match" << std::endl;
  const auto transform = itk::TranslationTransform<double, 3>::New();
  transform->Translate(lookBack(*moving, shift));
  std::cout << transform->GetParameters() << "\n"
            << moving->GetDirection() << "\n"
            << fixed->GetDirection() << "\n"
            << fixed->GetOrigin() << "\n"
            << moving->GetOrigin() << std::endl;

  const auto resample = itk::ResampleImageFilter<Image, Image>::New();
  resample->SetInput(moving);
  resample->SetTransform(transform);
  // Without this, ITK interpolates linearly, which would mix label values.
  if (nearest)
    resample->SetInterpolator(itk::NearestNeighborInterpolateImageFunction<Image>::New());
  resample->SetSize(fixed->GetLargestPossibleRegion().GetSize());
  // With the moving image's origin and direction, output and input axes coincide, so the shift
  // stays a plain offset in voxels. At equal spacing, a shift of 2 makes output column 10 show
  // column 8. Positions outside the moving image get ITK's default value, 0.
  resample->SetOutputOrigin(moving->GetOrigin());
  resample->SetOutputSpacing(fixed->GetSpacing());
  resample->SetOutputDirection(moving->GetDirection());
  resample->Update();
  writeImage(outputName, resample->GetOutput());
}
