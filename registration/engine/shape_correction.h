// Correction of a point list by a statistical model of its shape.
#pragma once

#include "lib/mesh/shape_model.h"
#include "registration/engine/settings.h"

class ShapeCorrection {
 public:
  // Reads the model's mesh, which must be there, and the shape model. Without that one the mean
  // shape and all others are 0.
  explicit ShapeCorrection(const ShapeSettings &settings);

  // Corrects as many of the first points as the model's mesh has vertices. A shorter list is left
  // as it is, after a message.
  void StatisticalMapping(std::vector<Fvector3d> &points) const;

 private:
  std::string meshPath_, modelPath_;
  std::vector<Fvector3d> vertices_;
  ShapeModel model_;
  bool hasModel_;
  float factor_;
};
