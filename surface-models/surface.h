// The surface that the fitting programs deform: the model's mesh.
//
// Coordinates are in voxels of the volume in which the fit works: x is the row, y the column, z the
// slice.
#pragma once

#include <string>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/shape_model.h"

struct Surface {
  MeshVertices mesh;
  Faces faces;
};

// Reads the model's two files. Prints their names and the numbers of faces and vertices.
Surface readModel(const std::string &folder, int max_nbr);

// Writes the surface, with the given positions, to two files whose names end in `number`. Reverses
// the normals in memory: recompute them before the next call, or they will be written the wrong way
// round.
void SaveResults(Surface &surface, const std::vector<Fvector3d> &positions, int number);
constexpr int afterPlacement = 999;  // number of the surface after the initial placement

// Reads the positions that an earlier run saved after its initial placement. EstimateTransformOrNot
// becomes true if that file does not exist, because the program must then place the model itself,
// and false otherwise.
void readPlacement(Surface &surface, bool &EstimateTransformOrNot);

// Returns the larger principal curvature at every vertex, limited to 0 ... 0.2. It is positive in
// hollows, and 0 where the surface is convex.
std::vector<float> calculate_curvature(const Surface &surface);

// Reads a shape model. Returns false and prints a message if the file is missing or belongs to a
// mesh with a different number of vertices.
bool Open_TrainingResults(const std::string &path, ShapeModel &model,
                          const char *complaint = "cannot open file");

// How a fitted surface is corrected towards the learnt shapes.
struct ShapeCorrection {
  int max_nbr;
  float factor;
  std::string folder = "";  // folder of the model's mesh and of the shape model
  bool showsPath = false;
  const char *complaint = "cannot open file";
  bool refit = true;  // remove the affine part of the correction
};
// Corrects the positions. If there is no shape model of this mesh, leaves them unchanged and
// returns false.
bool StatisticalMapping(std::vector<Fvector3d> &positions, const ShapeCorrection &correction);
