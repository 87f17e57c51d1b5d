/*
 * Computes one demons update for multi-channel histogram fields. SetInputs stores the fields.
 * ComputeUpdate first has InitializeIteration warp the moving side onto the displacement's grid
 * and set the step limit, since ComputeRow reads both. ComputeRow then sums differences, forces
 * and gradient products over the channels for one row of voxels, and solveStep turns the sums of
 * each voxel into a displacement. A row writes only its own stretch of the update and its own
 * MetricSums, so rows do not depend on one another.
 */
#include "demons/LabelESMDemonsRegistrationFunction.h"

#include <v3p_netlib.h>
#include <vnl/vnl_matrix_fixed.h>
#include <vnl/vnl_vector_fixed.h>

#include <cmath>
#include <iostream>

template <unsigned D>
void LabelESMDemonsRegistrationFunction<D>::SetInputs(MultiChannelImage<D> fixed,
                                                      MultiChannelImage<D> moving,
                                                      MultiChannelImage<D> movingImage) {
  fixed_ = std::move(fixed);
  moving_ = std::move(moving);
  movingImage_ = std::move(movingImage);
  // Warped images of earlier inputs must go: WarpHistogramField writes over what it finds, and the
  // new fields may have another grid or number of channels.
  warped_ = {};
  warpedImage_ = {};
}

template <unsigned D>
void LabelESMDemonsRegistrationFunction<D>::InitializeIteration(const DisplacementField<D> &field) {
  std::cout << "initializing a registration iteration" << std::endl;
  // ComputeRow adds the gradients of the fixed and the warped field, which fits the symmetrized
  // type alone.
  if (UseGradientType != enGradientType::symmetrized)
    itkGenericExceptionMacro("Histogram fields have no gradient of type " << int(UseGradientType));
  // ComputeRow reads channel 0 and divides by the number of channels, so an empty field must stop
  // here.
  if (fixed_.GetNumberOfChannels() == 0 ||
      fixed_.GetNumberOfChannels() != moving_.GetNumberOfChannels())
    itkGenericExceptionMacro("The histogram fields have " << fixed_.GetNumberOfChannels() << " and "
                                                          << moving_.GetNumberOfChannels()
                                                          << " channels");
  // A negative value means that steps are not limited. Otherwise the square root of normalizer_
  // bounds the step along each tensor axis: with spacing 1 in 3 dimensions and a maximum of 2, it
  // is 3 * 4 / 3 = 4, which allows a length of 2.
  normalizer_ = -1;
  if (MaximumUpdateStepLength > 0)
    normalizer_ =
        field.GetSpacing().GetSquaredNorm() * MaximumUpdateStepLength * MaximumUpdateStepLength / D;
  movingImage_.WarpHistogramField(field, warpedImage_);
  moving_.WarpHistogramField(field, warped_);
}

namespace {

// Below this the channels count as flat: rounding may leave them a tiny steepness.
constexpr double DenominatorThreshold = 1e-9;

// Derivatives along one axis for a row of voxels, the same way for every channel.
class RowDerivative {
 public:
  // Where a neighbour is missing, beyond the border or come from outside, the derivative is taken
  // from the other side or is 0.
  template <unsigned D>
  RowDerivative(const ScalarImage<D> &image, const itk::Index<D> &first, size_t width,
                unsigned axis, bool oneSided)
      : stride_(image.GetOffsetTable()[axis]), spacing_(image.GetSpacing()[axis]), begin_(width) {
    // Which neighbours are missing is found once, from this image, and then applied to every
    // channel. The channels must therefore share their grid and their outside voxels.
    const float *row = image.GetBufferPointer() + image.ComputeOffset(first);
    const ptrdiff_t start = image.GetBufferedRegion().GetIndex(axis);
    const ptrdiff_t last = start + image.GetBufferedRegion().GetSize(axis) - 1;
    for (size_t i = 0; i < width; i++) {
      // Within a row only the coordinate along axis 0 changes; along the other axes all voxels
      // have the place of the first.
      const ptrdiff_t place = first[axis] + (axis == 0 ? i : 0);
      // The test of the place must come first, as it keeps the read of the neighbour within the
      // buffer.
      const bool ahead = place < last && row[i + stride_] != outsideValue;
      const bool behind = place > start && row[i - stride_] != outsideValue;
      if (!ahead || !behind)
        borders_.push_back({i, oneSided && ahead ? stride_ : 0, oneSided && behind ? stride_ : 0});
      // For axis 0 and a full row of 5 voxels this gives the range 1 to 4, end excluded. For
      // another axis it is the whole row, or stays empty (begin_ = width, end_ = 0) on a border
      // plane.
      if (place > start && place < last) {
        begin_ = std::min(begin_, i);
        end_ = i + 1;
      }
    }
  }

  void operator()(const float *row, double *out) const {
    const double factor = 0.5 / spacing_;
    for (size_t i = begin_; i < end_; i++)
      out[i] = (double(row[i + stride_]) - row[i - stride_]) * factor;
    // Must follow the loop above, which also fills voxels next to an outside one, with a huge
    // value that is replaced here. With only the neighbour behind present and one-sided
    // derivatives, ahead is 0 and the result is (row[i] - row[i - stride]) / spacing; with both
    // offsets 0 it is 0.
    for (const Border &b : borders_)
      out[b.voxel] = (double(row[b.voxel + b.ahead]) - row[b.voxel - b.behind]) / spacing_;
  }

 private:
  struct Border {
    size_t voxel;
    ptrdiff_t ahead, behind;
  };
  ptrdiff_t stride_;
  double spacing_;
  size_t begin_, end_ = 0;
  std::vector<Border> borders_;
};

// The step for one voxel: along each axis of the gradient tensor twice the weighted force, divided
// by how steep the channels are there.
template <unsigned D>
itk::Vector<float, D> solveStep(vnl_matrix_fixed<double, D, D> tensor,
                                const vnl_vector_fixed<double, D> &force, double differences,
                                double normalizer) {
  // The routine behind vnl_symmetric_eigensystem, without its allocations.
  long size = D, wantAxes = 1, error;
  double steepness[D], axes[D][D], work1[D], work2[D];
  // The routine stores eigenvectors column by column in Fortran order, so axes[k] is the whole
  // vector that belongs to steepness[k].
  v3p_netlib_rs_(&size, &size, tensor.data_block(), steepness, &wantAxes, axes[0], work1, work2,
                 &error);
  const bool limited = normalizer > 0;
  itk::Vector<float, D> step(0.f);
  for (unsigned k = 0; k < D; k++) {
    // Example with one channel, difference 0.5 and summed gradient 0.25: the force is 0.125 and
    // the steepness 0.0625. Without a limit the length is 0.25 / 0.0625 = 4. With normalizer 4 the
    // denominator grows by 0.25 / 4 to 0.125, and the length is 2, the largest that this
    // normalizer permits.
    const double denominator = limited ? differences / normalizer + steepness[k] : steepness[k];
    // With a limit, the differences keep the denominator above 0 even where channels are flat, so
    // only an exact 0 / 0 has to be left out.
    if (limited ? denominator == 0 : denominator < DenominatorThreshold) continue;
    const double length =
        2 * dot_product(vnl_vector_fixed<double, D>(axes[k]), force) / denominator;
    for (unsigned a = 0; a < D; a++) step[a] = float(step[a] + axes[k][a] * length);
  }
  return step;
}

}  // namespace

template <unsigned D>
typename LabelESMDemonsRegistrationFunction<D>::MetricSums
LabelESMDemonsRegistrationFunction<D>::ComputeRow(itk::Index<D> first,
                                                  DisplacementField<D> &update) const {
  const size_t width = update.GetLargestPossibleRegion().GetSize(0);
  // The warped images lie on the update's grid and share this offset. The fixed field's offset is
  // computed from its own buffer.
  const size_t offset = update.ComputeOffset(first);
  const size_t fixedOffset = fixed_.GetNthChannel(0)->ComputeOffset(first);
  const float *image = warpedImage_.GetNthChannel(0)->GetBufferPointer() + offset;
  const float *channel = warped_.GetNthChannel(0)->GetBufferPointer() + offset;

  std::vector<RowDerivative> fixedDerivative, movingDerivative;
  fixedDerivative.reserve(D);
  movingDerivative.reserve(D);
  for (unsigned axis = 0; axis < D; axis++) {
    // At a border the fixed field contributes a derivative of 0, while the warped field falls back
    // to the neighbour that is there.
    fixedDerivative.emplace_back(*fixed_.GetNthChannel(0), first, width, axis, false);
    movingDerivative.emplace_back(*warped_.GetNthChannel(0), first, width, axis, true);
  }

  // Sums over the channels, a line of each for the row. Channel after channel, and within a channel
  // voxel after voxel, memory is read in its order; every sum still grows in the order of channels.
  constexpr unsigned pairs = D * (D + 1) / 2;
  // In 3 dimensions these are 6 + 3 + 3 + 6 = 18 lines. The sums rely on starting at zero; the two
  // gradient blocks at the end are rewritten for each channel.
  std::vector<double> lines((pairs + D + 3 + 2 * D) * width);
  double *tensor = lines.data(), *force = tensor + pairs * width, *weighted = force + D * width;
  double *total = weighted + width, *largest = total + width;
  double *gradient = largest + width, *movingGradient = gradient + D * width;

  const size_t channels = fixed_.GetNumberOfChannels();
  const double weight = 1.0 / channels;
  const auto &direction = update.GetDirection();
  const bool turned = !direction.GetVnlMatrix().is_identity();
  for (size_t n = 0; n < channels; n++) {
    const float *f = fixed_.GetNthChannel(n)->GetBufferPointer() + fixedOffset;
    const float *m = warped_.GetNthChannel(n)->GetBufferPointer() + offset;
    for (unsigned a = 0; a < D; a++) {
      fixedDerivative[a](f, gradient + a * width);
      movingDerivative[a](m, movingGradient + a * width);
    }
    // The sum is not halved to a mean; the factor 2 in solveStep makes up for that.
    for (size_t i = 0; i < D * width; i++) gradient[i] += movingGradient[i];
    // The derivatives run along the grid's axes. The direction matrix turns them into physical
    // axes, which an identity matrix makes needless.
    if (turned) {
      for (size_t i = 0; i < width; i++) {
        double along[D];
        for (unsigned a = 0; a < D; a++) along[a] = gradient[a * width + i];
        for (unsigned r = 0; r < D; r++) {
          double sum = 0;
          for (unsigned a = 0; a < D; a++) sum += direction[r][a] * along[a];
          gradient[r * width + i] = sum;
        }
      }
    }
#pragma omp simd
    // Outside voxels are summed too, which keeps the loop free of branches; double holds even the
    // square of outsideValue, and the results are dropped below.
    for (size_t i = 0; i < width; i++) {
      const double difference = double(f[i]) - m[i];
      largest[i] = std::max(largest[i], std::fabs(difference));
      total[i] += difference * difference;
      // The weighted sums are means over the channels, so the balance in solveStep does not shift
      // with their number. The metric uses the unweighted total.
      weighted[i] += weight * difference * difference;
      unsigned pair = 0;
      for (unsigned a = 0; a < D; a++) {
        const double share = weight * gradient[a * width + i];
        force[a * width + i] += share * difference;
        for (unsigned b = a; b < D; b++)
          tensor[pair++ * width + i] += share * gradient[b * width + i];
      }
    }
  }

  MetricSums sums;
  for (size_t i = 0; i < width; i++) {
    itk::Vector<float, D> &step = update.GetBufferPointer()[offset + i];
    // Set first, so that voxels skipped below keep a zero step.
    step.Fill(0);
    if (image[i] == outsideValue || channel[i] == outsideValue) continue;
    sums.squaredDifference += total[i];
    sums.voxels++;
    // Such a voxel stays put but has already counted for the metric. A largest difference equal to
    // the threshold still gives a step.
    if (IntensityDifferenceThreshold > largest[i]) continue;
    vnl_matrix_fixed<double, D, D> matrix;
    vnl_vector_fixed<double, D> push;
    unsigned pair = 0;
    for (unsigned a = 0; a < D; a++) {
      push[a] = force[a * width + i];
      // Reads the upper triangle in the order in which it was summed, in 3 dimensions 00, 01, 02,
      // 11, 12, 22, and mirrors it.
      for (unsigned b = a; b < D; b++) matrix(a, b) = matrix(b, a) = tensor[pair++ * width + i];
    }
    step = solveStep<D>(matrix, push, weighted[i], normalizer_);
  }
  return sums;
}

template <unsigned D>
typename DisplacementField<D>::Pointer LabelESMDemonsRegistrationFunction<D>::ComputeUpdate(
    const DisplacementField<D> &field) {
  InitializeIteration(field);
  const auto update = allocateLike<DisplacementField<D>>(field);
  const itk::ImageRegion<D> region = field.GetLargestPossibleRegion();
  // One entry for each row: a grid of 64 * 32 * 16 voxels has 512.
  std::vector<MetricSums> rows(region.GetNumberOfPixels() / region.GetSize(0));
  forEachRow(region, [&](size_t row, const itk::Index<D> &first) {
    rows[row] = ComputeRow(first, *update);
  });

  // Adding in row order keeps the rounding of the metric independent of the order in which rows
  // were finished.
  MetricSums sums;
  for (const MetricSums &row : rows) {
    sums.squaredDifference += row.squaredDifference;
    sums.voxels += row.voxels;
  }
  // If no voxel was inside, metric_ keeps its former value.
  if (sums.voxels > 0) metric_ = sums.squaredDifference / sums.voxels;
  if (ReportChannels) {
    const std::string line =
        "Number of Channels: " + std::to_string(fixed_.GetNumberOfChannels()) + "\n";
    std::string block;
    for (int i = 0; i < 4096; i++) block += line;
    // Prints the line once for each counted voxel, in blocks: 10000 voxels give 4096, 4096 and
    // 1808 lines. The minimum keeps the unsigned count from wrapping below 0.
    for (size_t left = sums.voxels; left > 0; left -= std::min<size_t>(left, 4096))
      std::cout.write(block.data(), line.size() * std::min<size_t>(left, 4096));
  }
  return update;
}

// The template bodies are visible only here, so another dimension needs its own line.
template class LabelESMDemonsRegistrationFunction<2>;
template class LabelESMDemonsRegistrationFunction<3>;
