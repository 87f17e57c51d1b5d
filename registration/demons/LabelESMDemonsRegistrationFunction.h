// The force that drives the registration: for every voxel a step that makes the warped moving
// histogram more like the fixed one.
#pragma once

#include <limits>

#include "registration/demons/HistogramField.h"

// Which gradient drives the force. Histogram fields have only the symmetrized one.
enum class enGradientType { symmetrized, fixedImage, warpedMovingImage, mappedMovingImage };

template <unsigned D>
class LabelESMDemonsRegistrationFunction {
 public:
  double MaximumUpdateStepLength = 0.5;  // in voxels; 0 or less sets no limit
  double IntensityDifferenceThreshold = 0.001;
  enGradientType UseGradientType = enGradientType::symmetrized;
  bool ReportChannels = false;  // a line on standard output for every counted voxel

  // The two histogram fields to compare. Voxels that come from outside the moving image's grid do
  // not count.
  void SetInputs(MultiChannelImage<D> fixed, MultiChannelImage<D> moving,
                 typename itk::ImageBase<D>::Pointer movingGrid);

  // The step of every voxel, for the displacement that the registration has reached.
  typename DisplacementField<D>::Pointer ComputeUpdate(const DisplacementField<D> &field);

  // The sum of the squared channel differences, as its mean over the voxels counted last.
  double GetMetric() const { return metric_; }

 private:
  struct MetricSums {
    double squaredDifference = 0;
    size_t voxels = 0;
  };
  // Memory for the work on one voxel.
  struct Scratch;

  void InitializeIteration(const DisplacementField<D> &field);
  MetricSums ComputeRow(itk::Index<D> first, const DisplacementField<D> &field,
                        DisplacementField<D> &update) const;
  itk::Vector<float, D> ComputeStep(const itk::Index<D> &voxel, Scratch &scratch) const;

  MultiChannelImage<D> fixed_, moving_, warped_;
  typename itk::ImageBase<D>::Pointer movingGrid_;
  double normalizer_ = 0;
  double metric_ = std::numeric_limits<double>::max();
};
