// Computes the force that drives the registration: for every voxel, a step that makes the histogram
// of the warped moving image more similar to that of the fixed image.
#pragma once

#include <limits>

#include "registration/demons/HistogramField.h"

// The gradient from which the force is computed. For histogram fields, only `symmetrized` is
// available.
enum class enGradientType { symmetrized, fixedImage, warpedMovingImage, mappedMovingImage };

template <unsigned D>
class LabelESMDemonsRegistrationFunction {
 public:
  double MaximumUpdateStepLength = 0.5;  // in voxels; 0 or less: no limit
  // The step is 0 if all channels differ by less than this.
  double IntensityDifferenceThreshold = 0.001;
  enGradientType UseGradientType = enGradientType::symmetrized;
  bool ReportChannels = false;  // print a line for every voxel that is compared

  // Sets the two histogram fields to compare. Voxels that the displacement takes from outside
  // `movingGrid` are not compared.
  void SetInputs(MultiChannelImage<D> fixed, MultiChannelImage<D> moving,
                 typename itk::ImageBase<D>::Pointer movingGrid);

  // Returns the step of every voxel. `field` is the current displacement field.
  typename DisplacementField<D>::Pointer ComputeUpdate(const DisplacementField<D> &field);

  // The sum of the squared differences over all channels, averaged over the voxels compared in the
  // last call to ComputeUpdate.
  double GetMetric() const { return metric_; }

 private:
  struct MetricSums {
    double squaredDifference = 0;
    size_t voxels = 0;
  };
  // Buffers for the computation at one voxel.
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
