// Statistics of a running registration, on standard output and in "metricvalues.csv".
#pragma once

#include <fstream>

#include "registration/demons/DisplacementField.h"

// How much the displacement stretches every voxel; 0 or less where it folds.
template <unsigned D>
typename ScalarImage<D>::Pointer jacobianDeterminant(const DisplacementField<D> &field);

template <unsigned D>
class CommandIterationUpdate {
 public:
  // The reports then also tell how far the field is from this one, which covers the same region.
  void SetTrueField(typename DisplacementField<D>::Pointer field) { trueField_ = field; }

  void ReportIteration(unsigned iteration, double metric, const DisplacementField<D> &field);
  void ReportLevel(unsigned level);

 private:
  std::ofstream table_{"metricvalues.csv"};
  bool hasHeader_ = false;
  typename DisplacementField<D>::Pointer trueField_;
};
