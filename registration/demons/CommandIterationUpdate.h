// Prints statistics of a running registration, and writes them to metricvalues.csv.
#pragma once

#include <fstream>

#include "registration/demons/DisplacementField.h"

// The local volume change of every voxel: 1 means none, 0 or less means that the field folds.
template <unsigned D>
typename ScalarImage<D>::Pointer jacobianDeterminant(const DisplacementField<D> &field);

template <unsigned D>
class CommandIterationUpdate {
 public:
  // Includes the distance from this field in the statistics. The field must cover the whole fixed
  // image.
  void SetTrueField(typename DisplacementField<D>::Pointer field) { trueField_ = field; }

  void ReportIteration(unsigned iteration, double metric, const DisplacementField<D> &field);
  void ReportLevel(unsigned level);

 private:
  std::ofstream table_{"metricvalues.csv"};
  bool hasHeader_ = false;
  typename DisplacementField<D>::Pointer trueField_;
};
