// The shapes that a surface can take, learned from samples: shape-mode-trainer writes the model,
// fits and registrations pull their results towards it.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/program/files.h"

constexpr char shapeModelFile[] = "TraningResults.3D";

// The reconstruction of a shape s from its three most typical deformations: A (B s) + mean.
struct ShapeModel {
  explicit ShapeModel(int vertices)
      : A(3 * vertices, 3), B(3, 3 * vertices), mean(size_t(3) * vertices) {}

  // What a short file lacks stays 0.
  void read(InputFile &file);
  void write(const std::string &path) const;
  long long fileLength() const { return 156LL * (A.rows / 3); }

  DenseMatrix A, B;
  std::vector<float> mean;
};

// Pulls the points towards their reconstruction by this share.
void Correct_3DsurfacebyT1T2T3(Fvector3d *points, int n, const ShapeModel &model, float factor);

void AffineTransform3Dsurface(Fvector3d *points, const DenseMatrix &map, int n);

// The same correction of points that lie anywhere: they are brought to the model's vertices and
// back by affine maps. With `refit` only that remains of the correction which no affine map can
// undo.
void correctInPlace(Fvector3d *points, const std::vector<Fvector3d> &modelVertices,
                    const ShapeModel &model, float factor, bool refit = true);
