#include "registration/engine/shape_statistics.h"

#include <cstdio>

#include "libvolume/alignment.h"
#include "libvolume/files.h"

void Open_TrainingResults(ShapeModel &model, const std::string &MdlDirtory) {
  const std::string path = MdlDirtory + "TraningResults.3D";
  printf("training resulted file: %s\n", path.c_str());
  if (!canOpen(path)) {
    puts("cannot open file");
    return;
  }
  // What a short file lacks stays 0.
  InputFile file(path);
  for (DenseMatrix *matrix : {&model.A, &model.B})
    for (int row = 0; row < matrix->rows; row++)
      file.read((*matrix)[row], matrix->cols * sizeof(double));
  file.read(model.mean.data(), model.mean.size() * sizeof(float));
}

void Correct_3DsurfacebyT1T2T3(Fvector3d *points, int n, const ShapeModel &model, float factor) {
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

void StatisticalMapping(std::vector<Fvector3d> &points, const ShapeStatistics &statistics) {
  const std::string path = statistics.meshPath();
  printf("model file name: %s\n", path.c_str());
  InputFile mesh(path);
  const int n = mesh.length() / (statistics.max_nbr * 4 + 28);
  if (n > int(points.size())) {
    printf("the shape model has %d points, but only %d are there: no correction\n", n,
           int(points.size()));
    return;
  }
  std::vector<Fvector3d> vertices(n);
  mesh.readAll(vertices.data(), n);

  ShapeModel model{DenseMatrix(3 * n, 3), DenseMatrix(3, 3 * n), std::vector<float>(3 * n)};
  Open_TrainingResults(model, statistics.MdlDirtory);
  const std::vector<Fvector3d> before(points.begin(), points.begin() + n);
  DenseMatrix back(4, 4);
  AlignmentObjectToModel(vertices.data(), points.data(), back, n);
  Correct_3DsurfacebyT1T2T3(points.data(), n, model, statistics.Statistical_factor);
  AffineTransform3Dsurface(points.data(), back, n);
  // Only what an affine map cannot undo of the correction stays.
  alignPoints(before.data(), points.data(), n);
}
