// Demons registration at several resolutions, from the coarsest to the full one.
#pragma once

#include "registration/demons/LabelDiffeomorphicDemonsRegistrationFilter.h"

// The input of a registration. The histogram fields are released as soon as their resolution levels
// have been computed.
template <unsigned D>
struct RegistrationInputs {
  typename ScalarImage<D>::Pointer fixedImage, movingImage;
  MultiChannelImage<D> fixedHistograms, movingHistograms;
  typename DisplacementField<D>::Pointer initialField;  // on any grid; null: start from 0
};

// Runs the filter at each resolution level. `iterations` has one number per level, starting with
// the coarsest. Returns the displacement field on the fixed image's grid.
template <unsigned D>
typename DisplacementField<D>::Pointer LabelMultiResolutionPDEDeformableRegistration(
    LabelDiffeomorphicDemonsRegistrationFilter<D> &filter, RegistrationInputs<D> inputs,
    const std::vector<unsigned> &iterations);
