// Corrects the positions of points with a statistical shape model.
#pragma once

#include "lib/mesh/shape_model.h"
#include "registration/engine/settings.h"

class ShapeCorrection {
 public:
  // Reads the model's mesh and the shape model. The mesh must exist. If the shape model's file is
  // missing, all values of the shape model are 0.
  explicit ShapeCorrection(const ShapeSettings &settings);

  // Corrects the first n points, where n is the number of vertices in the mesh. If there are fewer
  // than n points, prints a message and changes nothing.
  void StatisticalMapping(std::vector<Fvector3d> &points) const;

 private:
  std::string meshPath_, modelPath_;
  std::vector<Fvector3d> vertices_;
  ShapeModel model_;
  bool hasModel_;
  float factor_;
};
