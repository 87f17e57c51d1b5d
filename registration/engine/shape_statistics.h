// Correction of a point list by a statistical model of its shape.
#pragma once

#include <string>
#include <vector>

#include "libvolume/matrix_numeric.h"

struct ShapeStatistics {
  std::string MdlDirtory = "./";  // where the model's mesh and its shape model are
  int max_nbr = 13;               // of the mesh vertex file
  float Statistical_factor = 0.1f;

  std::string meshPath() const { return MdlDirtory + "MDL.ver.norm.nbr"; }
};

// The reconstruction of a shape s from its three most typical deformations: A (B s) + mean.
struct ShapeModel {
  DenseMatrix A, B;
  std::vector<float> mean;
};

// Fills the model, made with its sizes, from "TraningResults.3D". Without that file it stays as it
// is, after a message.
void Open_TrainingResults(ShapeModel &model, const std::string &MdlDirtory);

// Pulls the points towards their reconstruction by this share.
void Correct_3DsurfacebyT1T2T3(Fvector3d *points, int n, const ShapeModel &model, float factor);

void AffineTransform3Dsurface(Fvector3d *points, const DenseMatrix &map, int n);

// Corrects as many of the first points as the model's mesh has vertices. A shorter list is left as
// it is, after a message.
void StatisticalMapping(std::vector<Fvector3d> &points, const ShapeStatistics &statistics);
