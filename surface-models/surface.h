// The surface that a program fits: the model's mesh, moved vertex by vertex.
//
// Coordinates are voxel indices of the volume in work, x the row, y the column, z the slice.
#pragma once

#include <string>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/shape_model.h"

struct Surface {
  MeshVertices mesh;
  Faces faces;
};

// Reads the model's two files; prints their names and what they hold.
Surface readModel(const std::string &folder, int max_nbr);

// Writes the surface with these positions and the number at the end of both file names. The normals
// in memory change their signs, and so do those of the next file unless they are computed anew.
void SaveResults(Surface &surface, const std::vector<Fvector3d> &positions, int number);
constexpr int beforeIterations = 999;  // the number of a surface that has only been placed

// Takes the positions from the file that an earlier run has left with that number. Without it the
// program is to place the model itself.
void readPlacement(Surface &surface, bool &EstimateTransformOrNot);

// The larger principal curvature at every vertex, between 0 and 0.2.
std::vector<float> calculate_curvature(const std::vector<Fvector3d> &positions,
                                       const NeighbourRows &neighbours);

// False, after a message, when the file is missing or was made for a mesh of another size.
bool Open_TrainingResults(const std::string &path, ShapeModel &model,
                          const char *complaint = "cannot open file");

// Pulls a fitted surface towards the shapes that the trained model knows.
struct ShapeCorrection {
  int max_nbr;
  float factor;
  std::string folder = "";  // of the model's mesh and the shape model
  bool showsPath = false;
  const char *complaint = "cannot open file";
  bool refit = true;  // false: what an affine map can undo of the correction stays, too
};
// Without a shape model the positions stay, and the result is false.
bool StatisticalMapping(std::vector<Fvector3d> &positions, const ShapeCorrection &correction);
