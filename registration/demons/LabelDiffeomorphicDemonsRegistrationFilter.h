// Demons registration at one resolution. Every iteration composes the displacement field with the
// update that the force computes.
#pragma once

#include "registration/demons/CommandIterationUpdate.h"
#include "registration/demons/LabelESMDemonsRegistrationFunction.h"

template <unsigned D>
class LabelDiffeomorphicDemonsRegistrationFilter {
 public:
  LabelESMDemonsRegistrationFunction<D> Force;
  bool UseFirstOrderExp = false;  // compose with the update itself, not with its exponential
  // Sigmas for smoothing the displacement field and the update, in voxels. 0: no smoothing.
  double StandardDeviation = 0, UpdateFieldStandardDeviation = 0;
  CommandIterationUpdate<D> *Observer = nullptr;  // called after every iteration, if not null

  typename DisplacementField<D>::Pointer Register(typename DisplacementField<D>::Pointer field,
                                                  unsigned iterations);
};
