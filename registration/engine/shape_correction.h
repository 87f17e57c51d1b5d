// Corrects a list of points by a statistical model of its shape.
#pragma once

#include "lib/mesh/shape_model.h"
#include "registration/engine/settings.h"

class ShapeCorrection {
 public:
  // Reads the model's mesh, which must exist, and the shape model. If that is missing, all its
  // numbers are 0.
  explicit ShapeCorrection(const ShapeSettings &settings);

  // Corrects the first points, as many as the model's mesh has vertices. If there are fewer, prints
  // a message and changes nothing.
  void StatisticalMapping(std::vector<Fvector3d> &points) const;

 private:
  std::string meshPath_, modelPath_;
  std::vector<Fvector3d> vertices_;
  ShapeModel model_;
  bool hasModel_;
  float factor_;
};
