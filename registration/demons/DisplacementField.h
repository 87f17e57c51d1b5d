// Displacement fields, which move a point p to p + u(p) in physical units, and what samples and
// smooths them and other images.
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

// Calls work(i) for i from 0 to count - 1, in threads that each take the next free one. The first
// exception ends the work and comes out here, when all threads have stopped. Work that calls this
// again stays in its thread: the processors are taken.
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

// Calls work(row, index of its first voxel) for all rows of a region, in threads.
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

// A new image on the grid of another.
template <class Image, class Grid>
typename Image::Pointer allocateLike(const Grid &grid) {
  const auto image = Image::New();
  image->CopyInformation(&grid);
  image->SetRegions(grid.GetLargestPossibleRegion());
  image->Allocate();
  return image;
}

// Reads an image whose values must all be numbers: a single one that is not would spread over the
// whole displacement field.
template <class Image>
typename Image::Pointer readNumbers(const std::string &name) {
  const auto image = readImage<Image>(name);
  const auto *values = reinterpret_cast<const float *>(image->GetBufferPointer());
  const size_t bytes = image->GetPixelContainer()->Size() * sizeof(typename Image::PixelType);
  for (size_t i = 0; i < bytes / sizeof(float); i++)
    if (!std::isfinite(values[i])) itkGenericExceptionMacro(<< name << ": a voxel is not a number");
  return image;
}

// Where a sample between voxels comes from: the corner of its cell, the steps to the neighbouring
// corners (0 at the border), and how far it lies towards them. Samples beyond the border take the
// nearest place on it; half a voxel around the outermost voxels still counts as inside.
template <unsigned D>
struct Source {
  bool inside;
  ptrdiff_t corner;
  std::array<ptrdiff_t, D> step;
  std::array<double, D> share;
};

// The places in an image of a row of voxels of a grid, moved by a displacement if there is one.
template <unsigned D>
std::vector<Source<D>> findSources(const itk::ImageBase<D> &image, const itk::ImageBase<D> &grid,
                                   itk::Index<D> first, const DisplacementField<D> *displacement);

// Linear along the first axis, then the second, then the third. `values` points to the image's
// first voxel, or to one component of it when a voxel has several.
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

// The field on another grid. Beyond its own grid a field has its nearest value.
template <unsigned D>
typename DisplacementField<D>::Pointer resampleField(const DisplacementField<D> &field,
                                                     const itk::ImageBase<D> &grid);

// s(x + v(x)) + v(x), on the grid of v.
template <unsigned D>
typename DisplacementField<D>::Pointer composeFields(const DisplacementField<D> &s,
                                                     const DisplacementField<D> &v);

// The exponential of an update by repeated composition with itself. The number of steps follows
// from the longest possible update in voxels, or from the update itself when there is no such
// limit.
template <unsigned D>
typename DisplacementField<D>::Pointer exponentiateField(const DisplacementField<D> &update,
                                                         double longestStep);

// The field with its vectors along the axes of its grid, as ITK's measures of fields take them.
template <unsigned D>
typename DisplacementField<D>::Pointer alongGrid(const DisplacementField<D> &field);

// The weights of Gaussian smoothing, sigma in voxels: as many on either side of the middle one.
template <class Real>
std::vector<Real> gaussianKernel(double sigma, unsigned widest);

template <unsigned D>
typename DisplacementField<D>::Pointer smoothField(const DisplacementField<D> &field, double sigma);
