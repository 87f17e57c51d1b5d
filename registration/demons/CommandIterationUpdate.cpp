/*
 * Measures the state of a registration after an iteration and reports it on the console and as a
 * row of a table. ReportIteration gathers the harmonic energy and the Jacobian determinants of the
 * field and, if a true field is set, the distances from it. The determinants come as an image of
 * their own, which is evaluated in place and reordered for the quantiles. The header of the table
 * is written with the first row, so the true field has to be set before that.
 */
#include "registration/demons/CommandIterationUpdate.h"

#include <itkCentralDifferenceImageFunction.h>
#include <itkDisplacementFieldJacobianDeterminantFilter.h>
#include <itkImageRegionConstIteratorWithIndex.h>
#include <itkWarpHarmonicEnergyCalculator.h>

#include <algorithm>
#include <cmath>
#include <iostream>

template <unsigned D>
typename ScalarImage<D>::Pointer jacobianDeterminant(const DisplacementField<D> &field) {
  const auto filter = itk::DisplacementFieldJacobianDeterminantFilter<DisplacementField<D>, float,
                                                                      ScalarImage<D>>::New();
  filter->SetInput(alongGrid<D>(field));
  // alongGrid rotates the vectors but leaves their lengths in physical units. The derivatives must
  // therefore be taken per physical unit too, or the determinants would depend on the voxel size.
  filter->SetUseImageSpacing(true);
  filter->UpdateLargestPossibleRegion();
  // The returned smart pointer keeps the image alive when the filter is released at the end of the
  // function.
  return filter->GetOutput();
}

namespace {

// The root mean square differences between two fields and between their derivatives.
template <unsigned D>
std::pair<double, double> distances(const DisplacementField<D> &field,
                                    const DisplacementField<D> &other) {
  using Derivative =
      itk::CentralDifferenceImageFunction<DisplacementField<D>, float, itk::Matrix<double, D, D>>;
  const auto derivative = Derivative::New(), otherDerivative = Derivative::New();
  derivative->SetInputImage(&field);
  otherDerivative->SetInputImage(&other);
  double vectors = 0, matrices = 0;
  const itk::ImageRegion<D> region = field.GetLargestPossibleRegion();
  for (itk::ImageRegionConstIteratorWithIndex<DisplacementField<D>> voxel(&field, region);
       !voxel.IsAtEnd(); ++voxel) {
    const itk::Index<D> index = voxel.GetIndex();
    // The voxels are matched by index and not by physical position, so both fields must use the
    // same grid.
    vectors += (voxel.Get() - other.GetPixel(index)).GetSquaredNorm();
    const auto difference =
        derivative->EvaluateAtIndex(index) - otherDerivative->EvaluateAtIndex(index);
    matrices += itk::Math::sqr(difference.GetVnlMatrix().frobenius_norm());
  }
  // The sums over all components are divided by the number of voxels: a constant difference of (3,
  // 4) gives a distance of 5.
  return {std::sqrt(vectors / region.GetNumberOfPixels()),
          std::sqrt(matrices / region.GetNumberOfPixels())};
}

}  // namespace

template <unsigned D>
void CommandIterationUpdate<D>::ReportIteration(unsigned iteration, double metric,
                                                const DisplacementField<D> &field) {
  std::cout << iteration << ": MSE " << metric << " - ";
  // Stays at zero without a true field, and is not printed then.
  std::pair<double, double> distance;
  if (trueField_) {
    distance = distances<D>(field, *trueField_);
    std::cout << "d(.,true) " << distance.first << " - d(.,Jac(true)) " << distance.second << " - ";
  }

  const auto calculator = itk::WarpHarmonicEnergyCalculator<DisplacementField<D>>::New();
  calculator->SetImage(&field);
  calculator->Compute();
  const double energy = calculator->GetHarmonicEnergy();
  std::cout << "harmo. " << energy << " - ";

  const auto image = jacobianDeterminant<D>(field);
  float *determinants = image->GetBufferPointer();
  const size_t count = image->GetLargestPossibleRegion().GetNumberOfPixels();
  const double folded =
      double(std::count_if(determinants, determinants + count, [](float j) { return j <= 0; })) /
      count;
  const auto [least, most] = std::minmax_element(determinants, determinants + count);
  // Copies the values, because the iterators point into the buffer that nth_element reorders
  // below. Afterwards they would refer to other determinants.
  const double lowest = *least, highest = *most;
  std::cout << "max|Jac| " << highest << " - min|Jac| " << lowest << " - ratio(|Jac|<=0) " << folded
            << std::endl;

  // The condition on the true field must match the one at the end of the row, or the columns would
  // not fit their titles.
  if (!hasHeader_)
    table_ << "Iteration, MSE before, Harmonic energy, min|Jac|, 0.2% |Jac|, 01% |Jac|, 99% |Jac|, "
              "99.8% |Jac|, max|Jac|, ratio(|Jac|<=0)"
           << (trueField_ ? ", dist(warp,true warp), dist(Jac,true Jac)" : "") << std::endl;
  hasHeader_ = true;
  table_ << iteration << ", " << metric << ", " << energy << ", " << lowest;
  for (const double share : {0.002, 0.01, 0.99, 0.998}) {
    // With 1000 voxels, a share of 0.01 selects offset 10, the eleventh smallest value. As the
    // shares are below 1, the offset stays within a buffer that is not empty.
    float *quantile = determinants + size_t(share * count);
    // A partial sort is enough to put the right value at this place. The order left by the
    // previous share does not matter, since the whole buffer is searched again.
    std::nth_element(determinants, quantile, determinants + count);
    table_ << ", " << *quantile;
  }
  table_ << ", " << highest << ", " << folded;
  if (trueField_) table_ << ", " << distance.first << ", " << distance.second;
  table_ << std::endl;
}

template <unsigned D>
void CommandIterationUpdate<D>::ReportLevel(unsigned level) {
  std::cout << "Finished Multi-resolution iteration :" << level << "\n"
            << std::string(30, '=') << "\n"
            << std::endl;
}

// The templates are defined in this source file, so other files can link just the dimensions
// instantiated here.
#define INSTANTIATE(D)                                                                   \
  template ScalarImage<D>::Pointer jacobianDeterminant<D>(const DisplacementField<D> &); \
  template class CommandIterationUpdate<D>;
INSTANTIATE(2)
INSTANTIATE(3)
