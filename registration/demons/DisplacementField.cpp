/*
 * Samples, composes, exponentiates and smooths displacement fields, and returns the results as new
 * images. Sampling goes through findSources, which converts a row of grid voxels into
 * interpolation positions, and sampleField, which interpolates the components there. Resampling is
 * this without a displacement, composition is this with one, and exponentiateField composes a
 * scaled field with itself repeatedly. Smoothing is separate and works along one axis after the
 * other. The rows are processed in parallel and write to separate parts of the result.
 */
#include "registration/demons/DisplacementField.h"

#include <itkGaussianOperator.h>

#include <algorithm>
#include <cmath>

template <unsigned D>
std::vector<Source<D>> findSources(const itk::ImageBase<D> &image, const itk::ImageBase<D> &grid,
                                   itk::Index<D> first, const DisplacementField<D> *displacement) {
  const itk::ImageRegion<D> region = image.GetBufferedRegion();
  // The displacement is read by advancing a pointer along the row, so it must lie on the same grid
  // as `grid`, with the row contiguous in its buffer.
  const itk::Vector<float, D> *moved =
      displacement ? displacement->GetBufferPointer() + displacement->ComputeOffset(first)
                   : nullptr;
  std::vector<Source<D>> sources(grid.GetLargestPossibleRegion().GetSize(0));
  for (Source<D> &source : sources) {
    itk::Point<double, D> point;
    // The way through physical space lets the image and the grid differ in origin, spacing and
    // direction.
    grid.TransformIndexToPhysicalPoint(first, point);
    first[0]++;
    if (moved) {
      for (unsigned d = 0; d < D; d++) point[d] += (*moved)[d];
      moved++;
    }
    const auto index = image.template TransformPhysicalPointToContinuousIndex<double>(point);
    source.inside = true;
    source.corner = 0;
    for (unsigned d = 0; d < D; d++) {
      const double low = region.GetIndex(d), high = low + region.GetSize(d) - 1;
      // For an axis with indices 0 to 9, positions from -0.5 up to but not including 9.5 are
      // inside. A position that is not a number fails the comparisons and counts as outside.
      source.inside = source.inside && index[d] >= low - 0.5 && index[d] < high + 0.5;
      // With this order of arguments, a position that is not a number becomes `low`.
      const double place = std::max(low, std::min(index[d], high));
      // Position 2.25 gives corner 2 and share 0.25. Position 9.3 on an axis that ends at 9 is
      // moved to 9, with share 0.
      const double corner = std::floor(place);
      source.corner += ptrdiff_t(corner - low) * image.GetOffsetTable()[d];
      // At the last voxel the step is 0, so that interpolation reads the same voxel twice and not
      // one beyond the buffer.
      source.step[d] = corner < high ? image.GetOffsetTable()[d] : 0;
      source.share[d] = place - corner;
    }
  }
  return sources;
}

namespace {

// Samples the field at every voxel of a grid. With a displacement, samples it at the displaced
// positions and adds the displacement to the result.
template <unsigned D>
typename DisplacementField<D>::Pointer sampleField(const DisplacementField<D> &field,
                                                   const itk::ImageBase<D> &grid,
                                                   const DisplacementField<D> *displacement) {
  const auto result = allocateLike<DisplacementField<D>>(grid);
  // The vectors are read as one run of floats: component d of a voxel is found by starting at
  // `values + d` and going D floats per voxel.
  const float *values = field.GetBufferPointer()->GetDataPointer();
  forEachRow(grid.GetLargestPossibleRegion(), [&](size_t, const itk::Index<D> &first) {
    size_t i = grid.ComputeOffset(first);
    for (const Source<D> &source : findSources<D>(field, grid, first, displacement)) {
      itk::Vector<float, D> &out = result->GetBufferPointer()[i];
      for (unsigned d = 0; d < D; d++) out[d] = float(interpolate<D>(values + d, source, D));
      // Uses the buffer offset of the result for the displacement too, which holds because
      // composeFields passes v as both grid and displacement.
      if (displacement) out += displacement->GetBufferPointer()[i];
      i++;
    }
  });
  return result;
}

}  // namespace

template <unsigned D>
typename DisplacementField<D>::Pointer resampleField(const DisplacementField<D> &field,
                                                     const itk::ImageBase<D> &grid) {
  return sampleField<D>(field, grid, nullptr);
}

template <unsigned D>
typename DisplacementField<D>::Pointer composeFields(const DisplacementField<D> &s,
                                                     const DisplacementField<D> &v) {
  return sampleField<D>(s, v, &v);
}

template <unsigned D>
typename DisplacementField<D>::Pointer exponentiateField(const DisplacementField<D> &update,
                                                         double longestStep) {
  const itk::Vector<float, D> *vectors = update.GetBufferPointer();
  const size_t count = update.GetLargestPossibleRegion().GetNumberOfPixels();
  // Halve the update until no step is longer than a quarter of a voxel.
  double halvings;
  if (longestStep > 0) {
    // The count follows from the limit alone, without looking at the vectors, so the update must
    // respect the limit. A limit of 1 voxel gives 2 halvings and steps of 0.25; a limit of 1.5
    // gives 3 and 0.1875.
    halvings = std::ceil(2 + std::log(longestStep) / std::log(2.0));
  } else {
    double longest = 0;
    for (size_t i = 0; i < count; i++) longest = std::max(longest, vectors[i].GetSquaredNorm());
    const auto &spacing = update.GetSpacing();
    // Dividing by the smallest spacing gives the length in voxels along the finest axis, an upper
    // estimate for the other axes.
    longest /= itk::Math::sqr(*std::min_element(spacing.Begin(), spacing.End()));
    // `longest` is a squared length, hence the factor 0.5. A length of 1 voxel gives 3 halvings
    // and steps of 0.125. An update of zeros skips the logarithm.
    halvings = longest > 0 ? std::floor(3 + 0.5 * std::log(longest) / std::log(2.0)) : 0;
  }
  // Short updates can give a negative count, which becomes 0 and returns a copy of the update. The
  // upper bound makes an infinite count finite, so that the conversion to int is defined and the
  // loop ends.
  halvings = std::clamp(halvings, 0.0, 2000.0);

  auto field = allocateLike<DisplacementField<D>>(update);
  const float share = float(std::ldexp(1.0, -int(halvings)));
  for (size_t i = 0; i < count; i++) field->GetBufferPointer()[i] = vectors[i] * share;
  // Each composition doubles the number of small steps that the field stands for. After 3 halvings
  // the field starts at an eighth of the update, and 3 compositions combine 8 such steps.
  for (int step = 0; step < halvings; step++) field = composeFields<D>(*field, *field);
  return field;
}

template <unsigned D>
typename DisplacementField<D>::Pointer alongGrid(const DisplacementField<D> &field) {
  const auto result = allocateLike<DisplacementField<D>>(field);
  for (size_t i = 0; i < field.GetLargestPossibleRegion().GetNumberOfPixels(); i++)
    result->GetBufferPointer()[i] =
        field.TransformPhysicalVectorToLocalVector(field.GetBufferPointer()[i]);
  return result;
}

template <class Real>
std::vector<Real> gaussianKernel(double sigma, unsigned widest) {
  itk::GaussianOperator<Real, 3> kernel;
  // With larger variances, the weights would overflow. A sigma above about 26 therefore has no
  // further effect.
  kernel.SetVariance(std::min(sigma * sigma, 700.0));
  // Cuts off the tails of the Gaussian once the weights cover enough of it. A smaller error would
  // make the kernel longer and smoothing slower.
  kernel.SetMaximumError(0.1);
  kernel.SetMaximumKernelWidth(widest);
  // The operator has three dimensions but extends along its first axis alone, so its elements are
  // just the weights in a line.
  kernel.CreateDirectional();
  return {kernel.Begin(), kernel.End()};
}

// The float version needs no such line, as smoothField below uses it.
template std::vector<double> gaussianKernel<double>(double, unsigned);

template <unsigned D>
typename DisplacementField<D>::Pointer smoothField(const DisplacementField<D> &field,
                                                   double sigma) {
  using Vector = itk::Vector<float, D>;
  const std::vector<float> kernel = gaussianKernel<float>(sigma, 30);
  const int radius = int(kernel.size() / 2);
  const auto region = field.GetLargestPossibleRegion();
  const size_t width = region.GetSize(0);
  typename DisplacementField<D>::Pointer smooth;
  // A Gaussian can be split by axes, so one pass per axis replaces a sum over a whole block of
  // voxels. The first pass reads the input, the later ones the result of the pass before.
  for (unsigned axis = 0; axis < D; axis++) {
    const DisplacementField<D> &from = smooth ? *smooth : field;
    const auto result = allocateLike<DisplacementField<D>>(field);
    forEachRow(region, [&](size_t, const itk::Index<D> &first) {
      const Vector *row = from.GetBufferPointer() + from.ComputeOffset(first);
      // Beyond the border, the value of the last voxel is repeated.
      std::vector<Vector> padded;
      // Along the row, the border affects the voxels differently, so the row is copied with
      // `radius` extra vectors at both ends. With width 5 and radius 2 that makes 9 vectors, and k
      // = 2 reads the last 5 of them.
      if (axis == 0) {
        padded.assign(radius, row[0]);
        padded.insert(padded.end(), row, row + width);
        padded.insert(padded.end(), radius, row[width - 1]);
      }
      std::vector<float> sums(width * D);
      for (int k = -radius; k <= radius; k++) {
        auto place = first;
        // For the other axes a whole row is shifted at once, and clamping its index repeats the
        // border row. For axis 0 this place is not used.
        place[axis] =
            std::clamp(first[axis] + k, region.GetIndex(axis), region.GetUpperIndex()[axis]);
        const float *in = reinterpret_cast<const float *>(
            axis == 0 ? &padded[radius + k] : from.GetBufferPointer() + from.ComputeOffset(place));
        // Adds a whole weighted row for each k, with the vector components treated as a plain run
        // of floats.
        for (size_t i = 0; i < sums.size(); i++) sums[i] += kernel[radius + k] * in[i];
      }
      std::copy(
          sums.begin(), sums.end(),
          reinterpret_cast<float *>(result->GetBufferPointer() + result->ComputeOffset(first)));
    });
    // Releases the image that `from` refers to, so this must come after the rows are finished.
    smooth = result;
  }
  return smooth;
}

// Lists the templates that other files may link, for the dimensions given below. A new template
// function in this file needs an entry here.
#define INSTANTIATE(D)                                                                      \
  template std::vector<Source<D>> findSources<D>(const itk::ImageBase<D> &,                 \
                                                 const itk::ImageBase<D> &, itk::Index<D>,  \
                                                 const DisplacementField<D> *);             \
  template DisplacementField<D>::Pointer resampleField<D>(const DisplacementField<D> &,     \
                                                          const itk::ImageBase<D> &);       \
  template DisplacementField<D>::Pointer composeFields<D>(const DisplacementField<D> &,     \
                                                          const DisplacementField<D> &);    \
  template DisplacementField<D>::Pointer exponentiateField<D>(const DisplacementField<D> &, \
                                                              double);                      \
  template DisplacementField<D>::Pointer alongGrid<D>(const DisplacementField<D> &);        \
  template DisplacementField<D>::Pointer smoothField<D>(const DisplacementField<D> &, double);
INSTANTIATE(2)
INSTANTIATE(3)
