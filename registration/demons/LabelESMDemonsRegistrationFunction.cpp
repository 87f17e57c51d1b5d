/*
 * Compares the fixed histograms with the warped moving ones and derives a step for each voxel.
 * SetInputs must come first. Each ComputeUpdate then warps the moving histograms once, in
 * InitializeIteration, and handles the rows in parallel: ComputeRow forms the channel differences,
 * ComputeStep gathers gradients into a small tensor and a force, and solveStep turns these into a
 * step. The threads only read the member fields and write to their own rows, and the sums for the
 * metric are joined afterwards.
 */
#include "registration/demons/LabelESMDemonsRegistrationFunction.h"

#include <v3p_netlib.h>

#include <cmath>
#include <iostream>
#include <optional>

template <unsigned D>
void LabelESMDemonsRegistrationFunction<D>::SetInputs(
    MultiChannelImage<D> fixed, MultiChannelImage<D> moving,
    typename itk::ImageBase<D>::Pointer movingGrid) {
  fixed_ = std::move(fixed);
  moving_ = std::move(moving);
  movingGrid_ = movingGrid;
  // The warped image must be dropped, because WarpHistogramField reuses it whenever the number of
  // channels matches, even if the new inputs have another grid.
  warped_ = {};
}

template <unsigned D>
void LabelESMDemonsRegistrationFunction<D>::InitializeIteration(const DisplacementField<D> &field) {
  std::cout << "initializing a registration iteration" << std::endl;
  if (UseGradientType != enGradientType::symmetrized)
    itkGenericExceptionMacro("Histogram fields have no gradient of type " << int(UseGradientType));
  if (fixed_.GetNumberOfChannels() == 0 ||
      fixed_.GetNumberOfChannels() != moving_.GetNumberOfChannels())
    itkGenericExceptionMacro("The histogram fields have " << fixed_.GetNumberOfChannels() << " and "
                                                          << moving_.GetNumberOfChannels()
                                                          << " channels");
  // A negative value means no limit. Otherwise this is the mean squared spacing times the squared
  // step length: a spacing of 2 along 3 axes and a length of 0.5 give 12 * 0.25 / 3 = 1.
  normalizer_ = -1;
  if (MaximumUpdateStepLength > 0)
    normalizer_ =
        field.GetSpacing().GetSquaredNorm() * MaximumUpdateStepLength * MaximumUpdateStepLength / D;
  moving_.WarpHistogramField(field, warped_);
}

namespace {

// If the step length is unlimited, channels less steep than this are treated as flat, because such
// a slope can be due to rounding.
constexpr double DenominatorThreshold = 1e-9;

// Returns the step for one voxel. Along each principal axis of the gradient tensor, the step is
// twice the weighted force divided by the steepness of the channels along that axis. A limit for
// the step length adds a term to the divisor.
template <unsigned D>
itk::Vector<float, D> solveStep(double (&tensor)[D][D], const double (&force)[D],
                                double differences, double normalizer) {
  // vnl_symmetric_eigensystem calls the same routine, but allocates memory each time.
  long size = D, wantAxes = 1, error;
  // The routine stores each axis contiguously, so axes[k] is the unit vector that belongs to
  // steepness[k]. The tensor is symmetric, so its storage order does not matter.
  double steepness[D], axes[D][D], work1[D], work2[D];
  v3p_netlib_rs_(&size, &size, tensor[0], steepness, &wantAxes, axes[0], work1, work2, &error);
  const bool limited = normalizer > 0;
  itk::Vector<float, D> step(0.f);
  for (unsigned k = 0; k < D; k++) {
    // The added term keeps the step along each principal axis within the square root of
    // `normalizer`. With weighted squared differences of 1, a steepness of 1 and a normalizer of
    // 1, the push is at most 1 and the length at most 2 * 1 / (1 + 1) = 1.
    const double denominator = limited ? differences / normalizer + steepness[k] : steepness[k];
    // With a limit, the divisor is 0 only if there is neither a difference nor a slope, so a test
    // for exactly 0 is enough.
    if (limited ? denominator == 0 : denominator < DenominatorThreshold) continue;
    double push = 0;
    for (unsigned a = 0; a < D; a++) push += axes[k][a] * force[a];
    const double length = 2 * push / denominator;
    for (unsigned a = 0; a < D; a++) step[a] = float(step[a] + axes[k][a] * length);
  }
  return step;
}

}  // namespace

// One object serves all voxels of a row, which saves allocations. Each call to ComputeRow has its
// own, so threads do not share it.
template <unsigned D>
struct LabelESMDemonsRegistrationFunction<D>::Scratch {
  explicit Scratch(int channels)
      : difference(channels), slope(channels), gradient(D, OpenRun<double>(channels)) {}

  // Adds scale(ahead - behind) to the gradient along an axis, for every channel.
  template <class Scale>
  void addSlope(unsigned axis, const ChannelRun &ahead, const ChannelRun &behind, Scale scale) {
    // Channels that only `behind` has must start from 0, so that they end up as its negated value.
    // The gradient itself is not cleared here, because the fixed and the moving image both add to
    // it.
    slope.clear();
    slope.combine(ahead, [](double &to, float value) { to = value; });
    slope.combine(behind, [](double &to, float value) { to -= value; });
    gradient[axis].addScaled(slope, scale);
  }

  OpenRun<double> difference, slope;
  std::vector<OpenRun<double>> gradient;
};

// The gradient is the sum of the gradients of the fixed and the warped moving image, computed by
// central differences. If a neighbour is outside the grid, the fixed image's gradient along that
// axis is 0, and the moving image's gradient is a one-sided difference. The moving image's gradient
// is also one-sided next to voxels that came from outside the moving image.
template <unsigned D>
itk::Vector<float, D> LabelESMDemonsRegistrationFunction<D>::ComputeStep(const itk::Index<D> &voxel,
                                                                         Scratch &scratch) const {
  // ComputeRow must have filled scratch.difference for this voxel. The range then grows to include
  // every channel with a gradient, and channels beyond it add nothing to the sums below.
  int first = scratch.difference.first(), end = scratch.difference.end();
  for (unsigned a = 0; a < D; a++) {
    scratch.gradient[a].clear();
    for (const MultiChannelImage<D> *side : {&fixed_, &warped_}) {
      const ChannelRun here = side->GetVoxel(voxel);
      const auto region = side->GetGrid().GetLargestPossibleRegion();
      // The slopes are per unit of length. With a spacing of 2, neighbours with the values 3 and 1
      // give (3 - 1) * 0.25 = 0.5.
      const double spacing = side->GetGrid().GetSpacing()[a], half = 0.5 / spacing;
      auto neighbour = [&](int step) -> std::optional<ChannelRun> {
        itk::Index<D> place = voxel;
        place[a] += step;
        // The region must be tested first, because GetVoxel does not check the index.
        if (!region.IsInside(place) || side->GetVoxel(place).isOutside()) return {};
        return side->GetVoxel(place);
      };
      // For a one-sided difference, the voxel itself replaces the missing neighbour, so the
      // distance is one spacing instead of two. If both are missing, this image adds nothing along
      // the axis.
      const auto ahead = neighbour(1), behind = neighbour(-1);
      if (ahead && behind)
        scratch.addSlope(a, *ahead, *behind, [=](double slope) { return slope * half; });
      else if (side == &warped_ && (ahead || behind))
        scratch.addSlope(a, ahead.value_or(here), behind.value_or(here),
                         [=](double slope) { return slope / spacing; });
    }
    first = std::min(first, scratch.gradient[a].first());
    end = std::max(end, scratch.gradient[a].end());
  }

  const auto &direction = fixed_.GetGrid().GetDirection();
  // The slopes so far are along the axes of the grid. A direction matrix other than the identity
  // turns them into the axes of physical space.
  const bool turned = !direction.GetVnlMatrix().is_identity();
  // The sums are averages over all channels, including those skipped because they are 0.
  const double weight = 1.0 / fixed_.GetNumberOfChannels();
  double tensor[D][D] = {}, force[D] = {}, weighted = 0;
  for (int n = first; n < end; n++) {
    double gradient[D];
    for (unsigned a = 0; a < D; a++) gradient[a] = scratch.gradient[a][n];
    if (turned) {
      // A copy is needed because every new component depends on all the old ones.
      double along[D];
      std::copy(gradient, gradient + D, along);
      for (unsigned r = 0; r < D; r++) {
        gradient[r] = 0;
        for (unsigned a = 0; a < D; a++) gradient[r] += direction[r][a] * along[a];
      }
    }
    const double difference = scratch.difference[n];
    weighted += weight * difference * difference;
    for (unsigned a = 0; a < D; a++) {
      const double share = weight * gradient[a];
      force[a] += share * difference;
      // Only the upper half is summed. The lower half is mirrored after the loop.
      for (unsigned b = a; b < D; b++) tensor[a][b] += share * gradient[b];
    }
  }
  for (unsigned a = 0; a < D; a++)
    for (unsigned b = a + 1; b < D; b++) tensor[b][a] = tensor[a][b];
  return solveStep<D>(tensor, force, weighted, normalizer_);
}

template <unsigned D>
typename LabelESMDemonsRegistrationFunction<D>::MetricSums
LabelESMDemonsRegistrationFunction<D>::ComputeRow(itk::Index<D> first,
                                                  const DisplacementField<D> &field,
                                                  DisplacementField<D> &update) const {
  const RowOfRuns &warped = warped_.GetRow(first);
  itk::Vector<float, D> *step = update.GetBufferPointer() + update.ComputeOffset(first);
  Scratch scratch(int(fixed_.GetNumberOfChannels()));
  MetricSums sums;
  // `column`, `step` and `first` must advance together, also for voxels that are skipped.
  size_t column = 0;
  for (const Source<D> &source : findSources<D>(*movingGrid_, field, first, &field)) {
    const ChannelRun moving = warped[column++];
    step->Fill(0);
    // Two tests are needed: one for the grid of the moving image, one for the grid of its
    // histogram field. Voxels that fail either keep a step of 0 and do not count in the metric.
    if (source.inside && !moving.isOutside()) {
      scratch.difference.clear();
      scratch.difference.combine(fixed_.GetVoxel(first), [](double &to, float v) { to = v; });
      scratch.difference.combine(moving, [](double &to, float v) { to -= v; });
      double total = 0, largest = 0;
      for (int n = scratch.difference.first(); n < scratch.difference.end(); n++) {
        const double difference = scratch.difference[n];
        largest = std::max(largest, std::fabs(difference));
        total += difference * difference;
      }
      sums.squaredDifference += total;
      sums.voxels++;
      // Voxels below the threshold get no step but have already been counted in the metric.
      if (!(IntensityDifferenceThreshold > largest)) *step = ComputeStep(first, scratch);
    }
    step++;
    first[0]++;
  }
  return sums;
}

template <unsigned D>
typename DisplacementField<D>::Pointer LabelESMDemonsRegistrationFunction<D>::ComputeUpdate(
    const DisplacementField<D> &field) {
  InitializeIteration(field);
  const auto update = allocateLike<DisplacementField<D>>(field);
  const itk::ImageRegion<D> region = field.GetLargestPossibleRegion();
  // Each row has its own sums, so the threads need no lock, and adding them in row order gives the
  // same rounding in every run.
  std::vector<MetricSums> rows(region.GetNumberOfPixels() / region.GetSize(0));
  forEachRow(region, [&](size_t row, const itk::Index<D> &first) {
    rows[row] = ComputeRow(first, field, *update);
  });

  MetricSums sums;
  for (const MetricSums &row : rows) {
    sums.squaredDifference += row.squaredDifference;
    sums.voxels += row.voxels;
  }
  // If no voxel was compared, the metric keeps its previous value, which is initially the largest
  // double.
  if (sums.voxels > 0) metric_ = sums.squaredDifference / sums.voxels;
  if (ReportChannels) {
    const std::string line =
        "Number of Channels: " + std::to_string(fixed_.GetNumberOfChannels()) + "\n";
    std::string block;
    // Lines are written in blocks to save calls. For 10000 voxels, the loop writes 4096, 4096 and
    // 1808 lines.
    for (int i = 0; i < 4096; i++) block += line;
    for (size_t left = sums.voxels; left > 0; left -= std::min<size_t>(left, 4096))
      std::cout.write(block.data(), line.size() * std::min<size_t>(left, 4096));
  }
  return update;
}

template class LabelESMDemonsRegistrationFunction<2>;
template class LabelESMDemonsRegistrationFunction<3>;
