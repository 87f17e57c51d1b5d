// Displacement fields, which move a point p to p + u(p) in physical units. Functions to sample,
// compose and smooth them.
#pragma once

#include <itkImage.h>
#include <itkMultiThreaderBase.h>
#include <itkVector.h>

#include <array>
#include <atomic>
#include <cmath>
#include <exception>
#include <mutex>
#include <string>
#include <vector>

#include "lib/image/image_files.h"

template <unsigned D>
using ScalarImage = itk::Image<float, D>;
template <unsigned D>
using DisplacementField = itk::Image<itk::Vector<float, D>, D>;

// Calls work(i) for i from 0 to count - 1 in parallel. After an exception no further calls are
// started, and the first exception is thrown again when all threads have stopped. A nested call
// uses only the calling thread, because all processors are already busy.
inline thread_local bool withinForEach = false;
template <class Work>
void forEach(size_t count, Work work) {
  if (withinForEach) {
    for (size_t i = 0; i < count; i++) work(i);
    return;
  }
  std::atomic<size_t> next{0};
  std::exception_ptr failure;
  std::once_flag failed;
  const auto threads = itk::MultiThreaderBase::New();
  threads->ParallelizeArray(
      0, threads->GetNumberOfWorkUnits(),
      [&](size_t) {
        withinForEach = true;
        try {
          for (size_t i; (i = next++) < count;) work(i);
        } catch (...) {
          std::call_once(failed, [&] { failure = std::current_exception(); });
          next = count;
        }
        withinForEach = false;
      },
      nullptr);
  if (failure) std::rethrow_exception(failure);
}

// Calls work(row number, index of the row's first voxel) for all rows of a region, in parallel.
template <unsigned D, class Work>
void forEachRow(const itk::ImageRegion<D> &region, Work work) {
  forEach(region.GetNumberOfPixels() / region.GetSize(0), [&](size_t row) {
    itk::Index<D> first = region.GetIndex();
    size_t rest = row;
    for (unsigned d = 1; d < D; d++) {
      first[d] += rest % region.GetSize(d);
      rest /= region.GetSize(d);
    }
    work(row, first);
  });
}

// Creates an image on the same grid.
template <class Image, class Grid>
typename Image::Pointer allocateLike(const Grid &grid) {
  const auto image = Image::New();
  image->CopyInformation(&grid);
  image->SetRegions(grid.GetLargestPossibleRegion());
  image->Allocate();
  return image;
}

// Reads an image and checks that all its values are finite numbers. A single invalid value would
// spread over the whole displacement field.
template <class Image>
typename Image::Pointer readNumbers(const std::string &name) {
  const auto image = readImage<Image>(name);
  const auto *values = reinterpret_cast<const float *>(image->GetBufferPointer());
  const size_t bytes = image->GetPixelContainer()->Size() * sizeof(typename Image::PixelType);
  for (size_t i = 0; i < bytes / sizeof(float); i++)
    if (!std::isfinite(values[i])) itkGenericExceptionMacro(<< name << ": a voxel is not a number");
  return image;
}

// A position between voxels, prepared for linear interpolation. Positions outside the image are
// moved to the nearest point on its border.
template <unsigned D>
struct Source {
  bool inside;       // true up to half a voxel beyond the centres of the outermost voxels
  ptrdiff_t corner;  // index of the voxel at or before the position along each axis
  std::array<ptrdiff_t, D> step;  // index offset of the next voxel along each axis; 0 at the border
  std::array<double, D> share;    // fraction of the way to that voxel
};

// The positions in `image` of a row of grid voxels. `first` is the index of the row's first voxel.
// If `displacement` is not null, it is added to the positions.
template <unsigned D>
std::vector<Source<D>> findSources(const itk::ImageBase<D> &image, const itk::ImageBase<D> &grid,
                                   itk::Index<D> first, const DisplacementField<D> *displacement);

// Interpolates linearly along the first axis, then the second, then the third. `values` points to
// the image's first voxel or, if voxels have several components, to one of its components.
template <unsigned Axes, unsigned D>
double interpolate(const float *values, const Source<D> &source, unsigned components = 1) {
  if constexpr (Axes == 0) {
    return values[source.corner * components];
  } else {
    const double near = interpolate<Axes - 1>(values, source, components);
    const double far =
        interpolate<Axes - 1>(values + source.step[Axes - 1] * components, source, components);
    return near + (far - near) * source.share[Axes - 1];
  }
}

// Resamples the field to another grid. Beyond the field's own grid, the nearest value is used.
template <unsigned D>
typename DisplacementField<D>::Pointer resampleField(const DisplacementField<D> &field,
                                                     const itk::ImageBase<D> &grid);

// s(x + v(x)) + v(x), on the grid of v.
template <unsigned D>
typename DisplacementField<D>::Pointer composeFields(const DisplacementField<D> &s,
                                                     const DisplacementField<D> &v);

// The exponential of an update, computed by repeated composition with itself. The number of
// compositions depends on `longestStep`, the maximum length of an update in voxels. If that is 0
// or less, there is no such limit, and the number depends on the update itself.
template <unsigned D>
typename DisplacementField<D>::Pointer exponentiateField(const DisplacementField<D> &update,
                                                         double longestStep);

// Converts the vectors from physical axes to the axes of the grid. ITK's filters for Jacobian
// determinants and for warped grids expect such vectors.
template <unsigned D>
typename DisplacementField<D>::Pointer alongGrid(const DisplacementField<D> &field);

// The weights for Gaussian smoothing. The weight of the voxel itself is in the middle, with at most
// `widest` weights on each side. `sigma` is in voxels.
template <class Real>
std::vector<Real> gaussianKernel(double sigma, unsigned widest);

template <unsigned D>
typename DisplacementField<D>::Pointer smoothField(const DisplacementField<D> &field, double sigma);
