// Warps an image with a displacement field.
#pragma once

#include <itkWarpImageFilter.h>

// Returns an image on the field's grid. Each voxel takes the value of `image` at its displaced
// position, or 0 outside the image. Interpolation is linear by default.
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
