// Tests the training of shape models directly, without shape-mode-trainer.
#include "surface-models/shape_training.h"
#include "tests/surface-models/meshes.h"

// The modes are derived from the small covariance matrix of the samples. They must be eigenvectors
// of the large covariance matrix of the coordinates.
TEST(Training, FindsTheModesOfAllCoordinates) {
  constexpr int n = 5;
  const Shape shape = sphere(1, 0, {0, 0, 0}, 20).positions;
  std::vector<Shape> samples(n, shape);
  for (int j = 0; j < n; j++)
    for (Fvector3d &p : samples[j])
      p = p + Fvector3d{p.y * p.y * j, p.x * p.z * (j % 2) * 3, p.x * (j % 3) * 8} / 200;
  const ShapeModel model =
      Training_3D_BasedOnEigenVector_ImprovedAgain(samples, std::vector<float>(shape.size(), 1));

  const int coordinates = int(3 * shape.size());
  const auto at = [&](int j, int k) { return double((&samples[j][k / 3].x)[k % 3]); };
  std::vector<double> mean(coordinates);
  for (int k = 0; k < coordinates; k++)
    for (int j = 0; j < n; j++) mean[k] += at(j, k) / n;
  std::vector<double> rest = mean;
  double variance = 0, ofModes = 0, last = 1e9;
  for (int j = 0; j < n; j++)
    for (int k = 0; k < coordinates; k++) variance += std::pow(at(j, k) - mean[k], 2);
  for (int q = 0; q < 3; q++) {
    std::vector<double> image(coordinates);  // the covariance matrix times the mode
    double ofMode = 0, share = 0;
    for (int j = 0; j < n; j++) {
      double along = 0;
      for (int k = 0; k < coordinates; k++) along += (at(j, k) - mean[k]) * model.A[k][q];
      for (int k = 0; k < coordinates; k++) image[k] += (at(j, k) - mean[k]) * along;
      ofMode += along * along;
    }
    for (int k = 0; k < coordinates; k++) share += mean[k] * model.B[q][k];
    for (int k = 0; k < coordinates; k++) {
      EXPECT_NEAR(image[k], ofMode * model.A[k][q], 1e-4 * ofMode);
      rest[k] -= share * model.A[k][q];
    }
    EXPECT_LE(ofMode, last);
    last = ofMode;
    ofModes += ofMode;
  }
  EXPECT_LT(variance - ofModes, last);  // the remainder is the fourth and smallest mode
  for (int k = 0; k < coordinates; k++) EXPECT_NEAR(model.mean[k], rest[k], 1e-3);
}
