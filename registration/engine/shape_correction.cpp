/*
 * Reads the mesh and the shape model once, on construction, so that repeated corrections need no
 * further file access. A missing shape model only causes a warning.
 */
#include "registration/engine/shape_correction.h"

#include <cstdio>

#include "lib/mesh/mesh_files.h"

// Members are initialised in the order of their declaration: the paths must come before vertices_,
// and vertices_ before model_, which takes its size from it.
ShapeCorrection::ShapeCorrection(const ShapeSettings &settings)
    : meshPath_(settings.MdlDirtory + modelVertexFile),
      modelPath_(settings.MdlDirtory + shapeModelFile),
      vertices_(readMeshVertices(meshPath_, settings.max_nbr).positions),
      model_(vertices_.size()),
      hasModel_(canOpen(modelPath_)),
      factor_(settings.Statistical_factor) {
  if (!hasModel_) {
    warn("%s cannot be opened: -d uses a shape model of zeros", modelPath_.c_str());
    return;
  }
  InputFile file(modelPath_);
  model_.read(file);
}

void ShapeCorrection::StatisticalMapping(std::vector<Fvector3d> &points) const {
  printf("model file name: %s\n", meshPath_.c_str());
  // correctInPlace gets no length for the points, so a short list must be stopped here.
  if (vertices_.size() > points.size()) {
    printf("the shape model has %d points, but there are only %d driving voxels: no correction\n",
           int(vertices_.size()), int(points.size()));
    return;
  }
  printf("training resulted file: %s\n", modelPath_.c_str());
  if (!hasModel_) puts("cannot open file");
  correctInPlace(points.data(), vertices_, model_, factor_);
}
