/*
 * Does the whole correction in one call, reading the mesh and the shape model from their files
 * each time and then changing the points in place.
 */
#include "registration/engine/shape_statistics.h"

#include <cstdio>

#include "lib/mesh/shape_model.h"

void StatisticalMapping(std::vector<Fvector3d> &points, const ShapeStatistics &statistics) {
  const std::string path = statistics.meshPath();
  printf("model file name: %s\n", path.c_str());
  InputFile mesh(path);
  // The vertex count follows from the file's length. With max_nbr 13 a vertex takes 80 bytes, so
  // 8000 bytes give 100 vertices; a wrong max_nbr gives a wrong count.
  const int n = mesh.length() / (statistics.max_nbr * 4 + 28);
  if (n > int(points.size())) {
    printf("the shape model has %d points, but only %d are there: no correction\n", n,
           int(points.size()));
    return;
  }
  std::vector<Fvector3d> vertices(n);
  mesh.readAll(vertices.data(), n);

  ShapeModel model(n);
  const std::string modelPath = statistics.MdlDirtory + shapeModelFile;
  printf("training resulted file: %s\n", modelPath.c_str());
  if (canOpen(modelPath)) {
    InputFile file(modelPath);
    model.read(file);
  } else {
    puts("cannot open file");
  }
  correctInPlace(points.data(), vertices, model, statistics.Statistical_factor);
}
