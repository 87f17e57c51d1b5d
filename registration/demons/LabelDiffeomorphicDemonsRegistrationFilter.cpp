/*
 * Refines a displacement field by repeatedly asking the force for an update and composing the
 * field with it. The update is smoothed before it is exponentiated, and the field after the
 * composition.
 */
#include "registration/demons/LabelDiffeomorphicDemonsRegistrationFilter.h"

#include "lib/program/progress.h"

template <unsigned D>
typename DisplacementField<D>::Pointer LabelDiffeomorphicDemonsRegistrationFilter<D>::Register(
    typename DisplacementField<D>::Pointer field, unsigned iterations) {
  Progress progress("registering", iterations);
  for (unsigned iteration = 0; iteration < iterations; iteration++) {
    auto update = Force.ComputeUpdate(*field);
    if (UpdateFieldStandardDeviation > 0)
      update = smoothField<D>(*update, UpdateFieldStandardDeviation);
    if (!UseFirstOrderExp) update = exponentiateField<D>(*update, Force.MaximumUpdateStepLength);
    field = composeFields<D>(*field, *update);
    if (StandardDeviation > 0) field = smoothField<D>(*field, StandardDeviation);
    // The metric was measured in ComputeUpdate, so it belongs to the field before this iteration's
    // update, while the field passed here already includes it.
    if (Observer) Observer->ReportIteration(iteration, Force.GetMetric(), *field);
    progress.step();
  }
  return field;
}

template class LabelDiffeomorphicDemonsRegistrationFilter<2>;
template class LabelDiffeomorphicDemonsRegistrationFilter<3>;
