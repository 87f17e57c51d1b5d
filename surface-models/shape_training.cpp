#include "surface-models/shape_training.h"

#include <cmath>
#include <cstdio>

namespace {

constexpr int modes = 3;

// The mean of the weighted samples, and the deviations from it. `Delt` has one row per coordinate
// and one column per sample.
struct Deviations {
  std::vector<float> mean;
  DenseMatrix Delt;
};

Deviations findDeviations(const std::vector<Shape> &samples, const std::vector<float> &weights) {
  const int n = int(samples.size()), coordinates = int(3 * weights.size());
  Deviations deviations = {std::vector<float>(coordinates), DenseMatrix(coordinates, n)};
  for (int k = 0; k < coordinates; k++) {
    double *const row = deviations.Delt[k];
    double sum = 0;
    for (int j = 0; j < n; j++) {
      row[j] = double(weights[k / 3]) * (&samples[j][k / 3].x)[k % 3];
      sum += row[j];
    }
    deviations.mean[k] = float(sum / n);
    for (int j = 0; j < n; j++) row[j] -= deviations.mean[k];
  }
  return deviations;
}

// Derives the modes from the eigenvectors of the small covariance matrix (samples x samples), so
// that the large one (coordinates x coordinates) is not needed.
DenseMatrix findModes(const DenseMatrix &Delt) {
  const int coordinates = Delt.rows, n = Delt.cols;
  DenseMatrix covariance(n, n), vectors(n, n), result(coordinates, modes);
  for (int k = 0; k < coordinates; k++)
    for (int a = 0; a < n; a++)
      for (int b = 0; b < n; b++) covariance[a][b] += Delt[k][a] * Delt[k][b] / 1000;
  for (int a = 0; a < n; a++)
    for (int b = 0; b < n; b++) covariance[a][b] /= 10;
  puts("the improved covariance calculated!");
  std::vector<float> values(n);
  Mat_Calculate_EigenVectors_EigenValues(covariance, values.data(), vectors, 0);
  puts("Temporary Eigen vectors calculated!");

  double first = 0;
  for (int q = 0; q < modes; q++) {
    double squares = 0;
    for (int k = 0; k < coordinates; k++) {
      for (int j = 0; j < n; j++) result[k][q] += Delt[k][j] * vectors[j][q];
      squares += result[k][q] * result[k][q];
    }
    const double length = std::sqrt(squares);
    if (q == 0) first = length;
    // If there are too few different samples, there are fewer than three modes, and the remaining
    // vectors only contain rounding errors.
    const bool isNoise = length == 0 || length < 1e-4 * first;
    for (int k = 0; k < coordinates; k++) result[k][q] = isNoise ? 0 : result[k][q] / length;
  }
  puts("Real Eigen vectors calculated!");
  return result;
}

ShapeModel makeModel(const std::vector<float> &mean, const DenseMatrix &vectors,
                     const std::vector<float> &weights) {
  const int coordinates = int(mean.size());
  ShapeModel model(int(weights.size()));
  for (int k = 0; k < coordinates; k++)
    for (int q = 0; q < modes; q++) model.A[k][q] = model.B[q][k] = vectors[k][q];

  float shares[modes];
  std::vector<float> explained(coordinates);
  Mat_times_Vector(shares, model.B, mean.data());
  Mat_times_Vector(explained.data(), model.A, shares);
  for (int k = 0; k < coordinates; k++) {
    const float weight = weights[k / 3];
    model.mean[k] = (mean[k] - explained[k]) / weight;
    for (int q = 0; q < modes; q++) {
      model.A[k][q] /= weight;
      model.B[q][k] *= weight;
    }
  }
  return model;
}

}  // namespace

ShapeModel Training_3D_BasedOnEigenVector_ImprovedAgain(const std::vector<Shape> &samples,
                                                        const std::vector<float> &weights) {
  const Deviations deviations = findDeviations(samples, weights);
  return makeModel(deviations.mean, findModes(deviations.Delt), weights);
}
