// Demons registration at one resolution: every iteration composes the displacement field with the
// force's update.
#pragma once

#include "registration/demons/CommandIterationUpdate.h"
#include "registration/demons/LabelESMDemonsRegistrationFunction.h"

template <unsigned D>
class LabelDiffeomorphicDemonsRegistrationFilter {
 public:
  LabelESMDemonsRegistrationFunction<D> Force;
  bool UseFirstOrderExp = false;  // compose with the update itself, not with its exponential
  double StandardDeviation = 0, UpdateFieldStandardDeviation = 0;  // in voxels; 0: no smoothing
  CommandIterationUpdate<D> *Observer = nullptr;                   // told after every iteration

  typename DisplacementField<D>::Pointer Register(typename DisplacementField<D>::Pointer field,
                                                  unsigned iterations);
};
