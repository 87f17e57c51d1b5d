// Correction of a point list by a statistical model of its shape.
#pragma once

#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"

struct ShapeStatistics {
  std::string MdlDirtory = "./";  // where the model's mesh and its shape model are
  int max_nbr = 13;               // of the mesh vertex file
  float Statistical_factor = 0.1f;

  std::string meshPath() const { return MdlDirtory + modelVertexFile; }
};

// Corrects as many of the first points as the model's mesh has vertices. A shorter list is left as
// it is, after a message.
void StatisticalMapping(std::vector<Fvector3d> &points, const ShapeStatistics &statistics);
