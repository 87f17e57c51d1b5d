/*
 * Runs the demons filter from coarse to fine, handing the displacement field of each level to the
 * next. The level grids and both histogram pyramids are computed before the first level starts. At
 * each level, the field is first brought onto the fixed grid, then the force gets the histograms
 * of that level, and only then does the filter run.
 */
#include "registration/demons/LabelMultiResolutionPDEDeformableRegistration.h"

#include <itkRecursiveGaussianImageFilter.h>

#include <iostream>

#include "registration/demons/MultiChannelMultiResolution.h"

namespace {

// `field` is taken by value, so a caller that moves its histograms in has their memory released
// when this function returns.
template <unsigned D>
MultiChannelPyramid<D> histogramPyramid(const char *side, MultiChannelImage<D> field,
                                        unsigned levels) {
  std::cout << "build multi-scale pyramid for " << side << " histograms" << std::flush;
  MultiChannelPyramid<D> pyramid(field, levels);
  std::cout << "done..." << std::endl;
  return pyramid;
}

// Smooths the initial field, which can have more detail than the coarsest level can represent.
template <unsigned D>
typename DisplacementField<D>::Pointer smoothForLevel(typename DisplacementField<D>::Pointer field,
                                                      const ScalarImage<D> &fixedImage,
                                                      double shrinkFactor) {
  for (unsigned d = 0; d < D; d++) {
    const auto smoother =
        itk::RecursiveGaussianImageFilter<DisplacementField<D>, DisplacementField<D>>::New();
    smoother->SetInput(field);
    smoother->SetDirection(d);
    // Sigma is half a voxel of the coarsest level. A shrink factor of 4 and a spacing of 1 mm give
    // 2 mm.
    smoother->SetSigma(0.5 * shrinkFactor * fixedImage.GetSpacing()[d]);  // in mm
    smoother->Update();
    field = smoother->GetOutput();
    // The result becomes the input of the smoother for the next axis and must not stay tied to the
    // one that made it.
    field->DisconnectPipeline();
  }
  return field;
}

}  // namespace

template <unsigned D>
typename DisplacementField<D>::Pointer LabelMultiResolutionPDEDeformableRegistration(
    LabelDiffeomorphicDemonsRegistrationFilter<D> &filter, RegistrationInputs<D> inputs,
    const std::vector<unsigned> &iterations) {
  const unsigned levels = iterations.size();
  const auto movingGrids = levelGrids<D>(*inputs.movingImage, levels);
  const auto fixedGrids = levelGrids<D>(*inputs.fixedImage, levels);
  auto movingHistograms = histogramPyramid<D>("moving", std::move(inputs.movingHistograms), levels);
  auto fixedHistograms = histogramPyramid<D>("fixed", std::move(inputs.fixedHistograms), levels);

  auto field = inputs.initialField;
  // Each level halves the factor, so three levels start at 1 << 2 = 4.
  if (field) field = smoothForLevel<D>(field, *inputs.fixedImage, 1 << (levels - 1));
  for (unsigned level = 0; level < levels; level++) {
    const itk::ImageBase<D> &grid = *fixedGrids[level].grid;
    // The field is null only at the first level, and only without an initial field. Otherwise it
    // is still on another grid, that of the initial field or of the previous level.
    if (field) {
      field = resampleField<D>(*field, grid);
    } else {
      field = allocateLike<DisplacementField<D>>(grid);
      field->FillBuffer(itk::Vector<float, D>(0.f));
    }
    filter.Force.SetInputs(fixedHistograms.RetrieveLevel(level),
                           movingHistograms.RetrieveLevel(level), movingGrids[level].grid);
    field = filter.Register(field, iterations[level]);
    std::cout << "level: " << level << std::endl;
    if (filter.Observer) filter.Observer->ReportLevel(level);
  }
  return field;
}

// The template is defined in this source file, so each dimension in use must be instantiated here.
#define INSTANTIATE(D)                                                                  \
  template DisplacementField<D>::Pointer LabelMultiResolutionPDEDeformableRegistration( \
      LabelDiffeomorphicDemonsRegistrationFilter<D> &, RegistrationInputs<D>,           \
      const std::vector<unsigned> &);
INSTANTIATE(2)
INSTANTIATE(3)
