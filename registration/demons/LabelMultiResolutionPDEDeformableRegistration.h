// Demons registration from the coarsest resolution to the full one.
#pragma once

#include "registration/demons/LabelDiffeomorphicDemonsRegistrationFilter.h"

// What is registered. The fields' memory is given back as soon as the registration has its own.
template <unsigned D>
struct RegistrationInputs {
  typename ScalarImage<D>::Pointer fixedImage, movingImage;
  MultiChannelImage<D> fixedHistograms, movingHistograms;
  typename DisplacementField<D>::Pointer initialField;  // may lie on any grid, or be missing
};

// Runs the filter with one iteration count for each level, the coarsest first. The displacement
// field lies on the fixed image's grid.
template <unsigned D>
typename DisplacementField<D>::Pointer LabelMultiResolutionPDEDeformableRegistration(
    LabelDiffeomorphicDemonsRegistrationFilter<D> &filter, RegistrationInputs<D> inputs,
    const std::vector<unsigned> &iterations);
