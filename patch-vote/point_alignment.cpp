/*
 * Finds the translation that brings one list of points closest to another, using ITK's
 * Levenberg-Marquardt optimiser on point distances. alignPointFiles() reads and checks both lists,
 * copies them into ITK point sets and calls registerPoints(), a second time with a larger budget
 * if the first attempt does not finish. The points are returned unshifted, together with the
 * shift.
 */
#include "patch-vote/point_alignment.h"

#include <itkEuclideanDistancePointMetric.h>
#include <itkLevenbergMarquardtOptimizer.h>
#include <itkPointSetToPointSetRegistrationMethod.h>
#include <itkTranslationTransform.h>

#include <iostream>

#include "lib/image/guard.h"
#include "lib/program/files.h"

namespace {

using PointSet = itk::PointSet<float, 3>;

PointSet::Pointer makePointSet(const std::vector<Point> &points) {
  const auto set = PointSet::New();
  for (size_t i = 0; i < points.size(); i++)
    set->SetPoint(i, PointSet::PointType(points[i].data()));
  return set;
}

// The shift is a result only if `finished` is true; otherwise it is merely where the search
// stopped.
struct Registration {
  itk::Array<double> shift;
  bool finished;
};

// `evaluations` is the maximum number of times that the distances are computed. Each step of the
// optimiser computes them four times.
Registration registerPoints(const PointSet *fixed, const PointSet *moving, unsigned evaluations) {
  const auto optimizer = itk::LevenbergMarquardtOptimizer::New();
  itk::LevenbergMarquardtOptimizer::ScalesType scales(3);
  scales.Fill(0.01);
  // Derivatives are estimated by finite differences. With three unknowns, that takes three
  // evaluations besides the one at the current position.
  optimizer->SetUseCostFunctionGradient(false);
  optimizer->SetScales(scales);
  optimizer->SetNumberOfIterations(evaluations);
  optimizer->SetValueTolerance(1e-5);
  optimizer->SetGradientTolerance(1e-5);
  optimizer->SetEpsilonFunction(1e-6);

  const auto transform = itk::TranslationTransform<double, 3>::New();
  // Each call starts from a zero shift, so a repeated registration does not continue the previous
  // one.
  transform->SetIdentity();
  const auto registration = itk::PointSetToPointSetRegistrationMethod<PointSet, PointSet>::New();
  registration->SetMetric(itk::EuclideanDistancePointMetric<PointSet, PointSet>::New());
  registration->SetOptimizer(optimizer);
  registration->SetTransform(transform);
  registration->SetInitialTransformParameters(transform->GetParameters());
  registration->SetFixedPointSet(fixed);
  registration->SetMovingPointSet(moving);
  registration->Update();
  // Codes below CONVERGED_FTOL are errors. From there on, only an exhausted budget counts as
  // unfinished.
  const auto end = optimizer->GetOptimizer()->get_failure_code();
  return {transform->GetParameters(),
          end >= vnl_nonlinear_minimizer::CONVERGED_FTOL &&
              end != vnl_nonlinear_minimizer::FAILED_TOO_MANY_ITERATIONS};
}

// Passes false, so a last point without white space behind it does not take part in the alignment.
std::vector<Point> readPointSet(const std::string &name) {
  if (!canOpen(name)) {
    std::cerr << "Error opening points file with name : \n" << name << std::endl;
    exit(2);
  }
  return readPoints(name, false);
}

}  // namespace

Alignment alignPointFiles(const std::string &fixedFile, const std::string &movingFile) {
  const std::vector<Point> fixed = readPointSet(fixedFile), moving = readPointSet(movingFile);
  std::cout << "Number of fixed Points = " << fixed.size()
            << "\nNumber of moving Points = " << moving.size() << std::endl;
  if (fixed.empty()) fail("%s: contains no points", fixedFile.c_str());
  // The metric yields one distance per moving point, and the optimiser needs at least as many
  // distances as unknowns, here three.
  if (moving.size() < 3)
    fail("%s: at least 3 points are needed to find a shift", movingFile.c_str());

  const Registration result = guarded({"", stdout}, [&] {
    const auto fixedSet = makePointSet(fixed), movingSet = makePointSet(moving);
    const Registration first = registerPoints(fixedSet, movingSet, 100);
    // The first budget of 100 evaluations allows about 25 steps. The retry gets 100000, and only
    // its failure is fatal.
    return first.finished ? first : registerPoints(fixedSet, movingSet, 100000);
  });
  if (!result.finished)
    fail("%s: no shift found that aligns the points with %s", movingFile.c_str(),
         fixedFile.c_str());
  std::cout << "Solution = " << result.shift << std::endl;
  return {moving, {result.shift[0], result.shift[1], result.shift[2]}};
}
