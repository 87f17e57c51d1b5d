/*
 * Copies images between ITK's classes and plain float arrays, together with their size, spacing,
 * origin and direction. Both sides store the first axis fastest, so voxels are copied in one run
 * without reordering. The comparing reader builds on the plain one and checks the grid only after
 * the whole image has been read.
 */
#include "lib/image/float_image.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "lib/image/image_files.h"
#include "lib/program/fail.h"

template <int D>
FloatImage<D> readFloatImage(const std::string &name) {
  const auto image = readImage<itk::Image<float, D>>(name);
  ImageGrid<D> grid;
  for (int i = 0; i < D; i++) {
    grid.size[i] = int(image->GetLargestPossibleRegion().GetSize(i));
    grid.spacing[i] = image->GetSpacing()[i];
    grid.origin[i] = image->GetOrigin()[i];
    for (int j = 0; j < D; j++) grid.direction[i * D + j] = image->GetDirection()(i, j);
  }
  FloatImage<D> result(grid);
  std::copy_n(image->GetBufferPointer(), result.voxels.size(), result.voxels.begin());
  return result;
}

// A different size is an error, but a different orientation or voxel size only gives a warning,
// and the image is still returned. For 2-D images, only the size matters.
template <int D>
FloatImage<D> readFloatImageLike(const std::string &name, const std::string &otherName,
                                 const ImageGrid<D> &other) {
  FloatImage<D> image = readFloatImage<D>(name);
  const auto text = [](const ImageGrid<D> &grid) {
    std::string sizes;
    for (int size : grid.size) sizes += (sizes.empty() ? "" : " x ") + std::to_string(size);
    return sizes;
  };
  if (image.size != other.size)
    throw std::runtime_error(name + ": " + text(image) + " voxels, but " + otherName + " has " +
                             text(other));
  bool differs = false;
  // Column i % D of the direction, times that axis's spacing, is the step in mm from one voxel to
  // the next. Spacings of 1 and 1.1 along the same axis differ by 0.1 and count; 1 and 1.04 don't.
  // An axis with a single voxel is skipped, since no step is taken along it.
  for (int i = 0; i < D * D; i++)
    differs |= image.size[i % D] > 1 && std::abs(image.direction[i] * image.spacing[i % D] -
                                                 other.direction[i] * other.spacing[i % D]) > 0.05;
  // Headers without an orientation have no position either.
  const auto none = ImageGrid<D>().origin;
  if (D == 3 && differs && image.origin != none && other.origin != none)
    warn("%s: differs from %s in orientation or voxel size; resample it first", name.c_str(),
         otherName.c_str());
  return image;
}

template <int D>
void writeFloatImage(const std::string &name, const FloatImage<D> &image) {
  using Image = itk::Image<float, D>;
  const auto copy = Image::New();
  typename Image::SizeType size;
  typename Image::DirectionType direction;
  for (int i = 0; i < D; i++) {
    size[i] = image.size[i];
    for (int j = 0; j < D; j++) direction(i, j) = image.direction[i * D + j];
  }
  copy->SetRegions(size);
  copy->SetSpacing(image.spacing.data());
  copy->SetOrigin(image.origin.data());
  copy->SetDirection(direction);
  // The buffer exists only after this call, which takes its size from the regions set above.
  copy->Allocate();
  std::copy(image.voxels.begin(), image.voxels.end(), copy->GetBufferPointer());
  writeImage(name, copy);
}

// Callers don't see the template bodies, so another dimension or function needs its own line here,
// or linking fails.
template FloatImage<2> readFloatImage(const std::string &);
template FloatImage<3> readFloatImage(const std::string &);
template FloatImage<2> readFloatImageLike(const std::string &, const std::string &,
                                          const ImageGrid<2> &);
template FloatImage<3> readFloatImageLike(const std::string &, const std::string &,
                                          const ImageGrid<3> &);
template void writeFloatImage(const std::string &, const FloatImage<2> &);
template void writeFloatImage(const std::string &, const FloatImage<3> &);
