/*
 * Stores the shape model and pulls surfaces towards it. correctInPlace runs the whole sequence:
 * align to the model, blend with the approximation, move back, and optionally refit to the
 * original points. The correction itself compares coordinates directly, so it needs points already
 * in the model's pose.
 */
#include "lib/mesh/shape_model.h"

#include "lib/numeric/alignment.h"

void ShapeModel::read(InputFile &file) {
  // Each vertex takes 72 bytes in A, 72 in B and 12 in mean, which gives the 156 of fileLength.
  for (DenseMatrix *matrix : {&A, &B})
    for (int row = 0; row < matrix->rows; row++)
      file.read((*matrix)[row], matrix->cols * sizeof(double));
  file.read(mean.data(), mean.size() * sizeof(float));
}

void ShapeModel::write(const std::string &path) const {
  announceOpenFailure(path, "a", "cannot open file\n");
  OutputFile file(path);
  for (const DenseMatrix *matrix : {&A, &B})
    for (int row = 0; row < matrix->rows; row++) file.write((*matrix)[row], matrix->cols);
  file.write(mean.data(), mean.size());
  file.close();
}

void Correct_3DsurfacebyT1T2T3(Fvector3d *points, int n, const ShapeModel &model, float factor) {
  // Treats the points as 3 * n consecutive floats, so n must match the model's vertex count.
  float *shape = &points->x;
  std::vector<float> weights(model.B.rows), reconstruction(3 * n);
  Mat_times_Vector(weights.data(), model.B, shape);
  Mat_times_Vector(reconstruction.data(), model.A, weights.data());
  for (int i = 0; i < 3 * n; i++)
    shape[i] = shape[i] * (1 - factor) + (reconstruction[i] + model.mean[i]) * factor;
}

void AffineTransform3Dsurface(Fvector3d *points, const DenseMatrix &map, int n) {
  for (int i = 0; i < n; i++) points[i] = applyAffine(map, points[i]);
}

void correctInPlace(Fvector3d *points, const std::vector<Fvector3d> &modelVertices,
                    const ShapeModel &model, float factor, bool refit) {
  const int n = int(modelVertices.size());
  // Keeps the original positions as targets for the refit, since the next steps overwrite the
  // points.
  const std::vector<Fvector3d> before(points, points + n);
  DenseMatrix back(4, 4);
  AlignmentObjectToModel(modelVertices.data(), points, back, n);
  Correct_3DsurfacebyT1T2T3(points, n, model, factor);
  AffineTransform3Dsurface(points, back, n);
  if (refit) alignPoints(before.data(), points, n);
}
