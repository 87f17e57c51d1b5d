// A statistical model of a surface's shape, learnt from samples by shape-mode-trainer. Surface fits
// and registrations use it to keep their results close to the shapes learnt.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/program/files.h"

constexpr char shapeModelFile[] = "TraningResults.3D";

// Approximates a shape s (the positions of all vertices) by its three main modes of variation. The
// approximation is A (B s) + mean.
struct ShapeModel {
  explicit ShapeModel(int vertices)
      : A(3 * vertices, 3), B(3, 3 * vertices), mean(size_t(3) * vertices) {}

  // If the file is too short, the remaining values are 0.
  void read(InputFile &file);
  void write(const std::string &path) const;
  long long fileLength() const { return 156LL * (A.rows / 3); }

  DenseMatrix A, B;
  std::vector<float> mean;
};

// Moves the points towards their approximation by the model. A `factor` of 0 leaves them unchanged,
// 1 replaces them with the approximation.
void Correct_3DsurfacebyT1T2T3(Fvector3d *points, int n, const ShapeModel &model, float factor);

void AffineTransform3Dsurface(Fvector3d *points, const DenseMatrix &map, int n);

// Corrects points in any pose: aligns them to the model's vertices by an affine map, calls
// Correct_3DsurfacebyT1T2T3 and moves them back. `refit` then aligns the corrected points to the
// original ones, which removes the affine part of the correction.
void correctInPlace(Fvector3d *points, const std::vector<Fvector3d> &modelVertices,
                    const ShapeModel &model, float factor, bool refit = true);
