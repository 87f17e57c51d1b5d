/*
 * Reads and writes the surface that the fit deforms, estimates its curvature and corrects it
 * towards learnt shapes. Data is matched by vertex index, so functions that combine a further file
 * with a surface first compare vertex counts or file lengths. SaveResults and readPlacement form a
 * pair across program runs: the second picks up a file that the first can write.
 */
#include "surface-models/surface.h"

#include <algorithm>
#include <cstdio>

#include "lib/numeric/cres.h"

// The vertices must be read first, because readFaces needs the mesh.
Surface readModel(const std::string &folder, int max_nbr) {
  const std::string vertexPath = folder + modelVertexFile, facePath = folder + modelFaceFile;
  Surface surface;
  puts(vertexPath.c_str());
  surface.mesh = readMeshVertices(vertexPath, max_nbr);
  puts(facePath.c_str());
  surface.faces = readFaces(facePath, surface.mesh);
  printf("current_faces=%d\ncurrent_vertices=%d\n\n", int(surface.faces.size()),
         surface.mesh.count());
  return surface;
}

void SaveResults(Surface &surface, const std::vector<Fvector3d> &positions, int number) {
  MeshVertices &mesh = surface.mesh;
  mesh.normals = reversed(std::move(mesh.normals));
  const std::string end = std::to_string(number);
  writeMeshVertices("Tulv.ver.norm.nbr" + end, positions, mesh.normals, mesh.neighbours);
  writeFaces("Tulv.faces.hi" + end, surface.faces);
}

void readPlacement(Surface &surface, bool &EstimateTransformOrNot) {
  // Must stay equal to the vertex file name that SaveResults builds for the number afterPlacement.
  constexpr char path[] = "Tulv.ver.norm.nbr999";
  printf("Directly read the initialization from the file %s!\n", path);
  EstimateTransformOrNot = !canOpen(path);
  if (EstimateTransformOrNot) {
    printf("%s doesn't exist! Now doing initialization\n", path);
    return;
  }
  MeshVertices &mesh = surface.mesh;
  MeshVertices placed = readMeshVertices(path, mesh.neighbours.max_nbr());
  if (placed.count() != mesh.count())
    fail("%s: has %d vertices, but the model has %d", path, placed.count(), mesh.count());
  // Only the positions are taken over; the normals and neighbours in memory remain those of the
  // model.
  mesh.positions = std::move(placed.positions);
}

namespace {

// Both stay -1 for a vertex that belongs to no triangle.
struct Corners {
  int first = -1, second = -1;
};

// Returns, for each vertex, the other two corners of one of its triangles, in counter-clockwise
// order as seen from outside. If possible, the first one is the vertex's first neighbour, so that
// the choice does not depend on the order of the triangles.
std::vector<Corners> cornersOfTriangles(const Surface &surface) {
  std::vector<Corners> corners(surface.mesh.count());
  for (const auto &[a, b, c] : surface.faces) {
    if (a == b || b == c || c == a) continue;  // merged vertices leave such triangles
    // Rotating a triangle keeps its orientation. For (5, 8, 9), vertex 5 gets (8, 9), vertex 8
    // gets (9, 5) and vertex 9 gets (5, 8).
    for (const auto &[v, first, second] : {Ivector3d{a, b, c}, {b, c, a}, {c, a, b}})
      if (corners[v].first < 0 || first == surface.mesh.neighbours[v][0])
        corners[v] = {first, second};
  }
  return corners;
}

}  // namespace

std::vector<float> calculate_curvature(const Surface &surface) {
  constexpr float most = 0.2f;
  const std::vector<Fvector3d> &positions = surface.mesh.positions;
  const std::vector<Corners> corners = cornersOfTriangles(surface);
  std::vector<float> curvatures(positions.size());
#pragma omp parallel
  {
    // Each thread needs its own walk and offsets, because both change with every vertex; the
    // results go to separate elements.
    RingWalk walk(surface.mesh.neighbours);
    std::vector<Fvector3d> offsets;
#pragma omp for schedule(dynamic, 64)
    for (int v = 0; v < int(positions.size()); v++) {
      const auto [first, second] = corners[v];
      if (first < 0) continue;  // the vertex belongs to no triangle
      walk.start(v);
      walk.recurse_curvature();
      cres::KappaEstimate kappa = {};
      // The neighbourhood grows by one ring before each fit, so the first fit uses two rings and
      // the last possible one eight. A residual of 0.2 or more ends the growth, and the estimate
      // of that last fit is the one kept.
      for (int steps = 1; kappa.residual < 0.2 && steps < 8; steps++) {
        walk.recurse_curvature();
        // The fit takes its tangent plane and the direction outward from the first two neighbours.
        offsets = {{0, 0, 0}, positions[first] - positions[v], positions[second] - positions[v]};
        for (int u : walk.vertices())
          if (u != v && u != first && u != second) offsets.push_back(positions[u] - positions[v]);
        kappa = cres::curvatureOrFlat(offsets.data(), int(offsets.size()));
      }
      // A k2 of 0.35 becomes 0.2, which corresponds to a radius of 5 voxels. Negative values, and
      // any that are not numbers, become 0.
      curvatures[v] = kappa.k2 > 0 ? std::min(kappa.k2, most) : 0;
    }
  }
  return curvatures;
}

bool Open_TrainingResults(const std::string &path, ShapeModel &model, const char *complaint) {
  if (!canOpen(path)) {
    puts(complaint);
    return false;
  }
  InputFile file(path);
  // Checked before reading, so that a file of another size leaves the model untouched.
  if (file.length() != model.fileLength()) {
    printf("%s: has %lld bytes, but a shape model of this mesh has %lld: it is not used\n",
           path.c_str(), file.length(), model.fileLength());
    return false;
  }
  model.read(file);
  return true;
}

// Reads both files again at each call. A mesh with another number of vertices is reported through
// fail, whereas a missing or unsuitable shape model only makes the function return false, before
// any position has changed.
bool StatisticalMapping(std::vector<Fvector3d> &positions, const ShapeCorrection &correction) {
  const std::string meshPath = correction.folder + modelVertexFile;
  printf("model file name: %s\n", meshPath.c_str());
  const MeshVertices mesh = readMeshVertices(meshPath, correction.max_nbr);
  if (mesh.count() != int(positions.size()))
    fail("%s: has %d vertices, but the surface has %d", meshPath.c_str(), mesh.count(),
         int(positions.size()));

  ShapeModel model(mesh.count());
  const std::string path = correction.folder + shapeModelFile;
  if (correction.showsPath) printf("training resulted file: %s\n", path.c_str());
  if (!Open_TrainingResults(path, model, correction.complaint)) return false;
  correctInPlace(positions.data(), mesh.positions, model, correction.factor, correction.refit);
  return true;
}
