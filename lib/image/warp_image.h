// Carrying an image along a displacement field.
#pragma once

#include <itkWarpImageFilter.h>

// Every voxel of the field takes the image's value where its vector leads, 0 outside; interpolated
// linearly unless another interpolator is given. The result lies on the field's grid.
template <class Image, class Field>
typename Image::Pointer warpImage(const Image &image, const Field &field,
                                  itk::InterpolateImageFunction<Image> *interpolator = nullptr) {
  const auto warp = itk::WarpImageFilter<Image, Image, Field>::New();
  warp->SetInput(&image);
  warp->SetDisplacementField(&field);
  if (interpolator) warp->SetInterpolator(interpolator);
  warp->SetOutputParametersFromImage(&field);
  warp->Update();
  return warp->GetOutput();
}
