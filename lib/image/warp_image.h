// Warps an image with a displacement field.
#pragma once

#include <itkWarpImageFilter.h>

#include <algorithm>
#include <string>

#include "lib/program/fail.h"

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

// Warns if the warped image in `path` is empty: the headers of two inputs probably don't match.
template <class Image>
void warnIfEmpty(const std::string &path, const Image &warped, const std::string &input,
                 const std::string &otherInput) {
  const auto *const voxels = warped.GetBufferPointer();
  if (std::all_of(voxels, voxels + warped.GetPixelContainer()->Size(),
                  [](auto voxel) { return voxel == 0; }))
    warn("%s: contains only zeros; do the headers of %s and %s place them at the same position?",
         path.c_str(), input.c_str(), otherInput.c_str());
}
