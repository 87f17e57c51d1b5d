/*
 * Turns a displacement field into grids of nodes and faces and makes a scene of them. One routine
 * lays out a plane of displaced nodes and asks a callback for the faces, so the slice grids and
 * the three crossing planes differ only in directions and callback. The scene builder then hides,
 * samples grey levels, scales, computes normals and applies the paint options. That order matters,
 * because the cut limits and the grey image refer to unscaled voxel coordinates.
 */
#include "viewers/scene/lattice.h"

#include <algorithm>
#include <cstdio>
#include <functional>

#include "lib/mesh/mesh_graph.h"
#include "lib/volume/voxel_value.h"

namespace {

Ivector3d sizeOf(const Volume<Fvector3d> &field) {
  return {field.rows(), field.columns(), field.slices()};
}

// Adds the nodes of one plane, which are spaced by the vectors `first` and `second`, and the faces
// that `facesOf` returns for each node. The arguments of `facesOf` are a node and its four
// neighbours: the next and the previous node along `first`, then along `second`.
void addPlane(Lattice &lattice, const Volume<Fvector3d> &field, const Ivector3d &start,
              const Ivector3d &first, const Ivector3d &second,
              const std::function<std::vector<Ivector3d>(int v, int next1, int previous1, int next2,
                                                         int previous2)> &facesOf) {
  const Ivector3d size = sizeOf(field);
  // Only the upper bounds are tested, so `start` and the steps must not be negative, and a zero
  // step would make the loops below endless.
  const auto inside = [&](const Ivector3d &p) {
    return p.x < size.x && p.y < size.y && p.z < size.z;
  };
  const int firstNode = int(lattice.positions.size());
  int columns = 0, rows = 0;
  for (Ivector3d line = start; inside(line); line = line + first, rows++) {
    // Every line has the same length if the two steps lie along different axes, so the last count
    // serves for the whole plane.
    columns = 0;
    for (Ivector3d p = line; inside(p); p = p + second, columns++)
      lattice.positions.push_back(Fvector3d{float(p.x), float(p.y), float(p.z)} + field[p]);
  }
  // A neighbour beyond the border is replaced by the node itself.
  for (int i = 0; i < rows; i++)
    for (int j = 0; j < columns; j++) {
      // Nodes are numbered line by line: with firstNode 100 and 5 columns, node (2, 3) is 100 + 2
      // * 5 + 3 = 113.
      const auto node = [&](int di, int dj) {
        const Ivector3d p = Constraint({i + di, j + dj, 0}, {rows, columns, 1}, {i, j, 0});
        return firstNode + p.x * columns + p.y;
      };
      for (const Ivector3d &face :
           facesOf(node(0, 0), node(1, 0), node(-1, 0), node(0, 1), node(0, -1)))
        lattice.faces.push_back(face);
    }
}

}  // namespace

Ivector3d Constraint(const Ivector3d &point, const Ivector3d &size, const Ivector3d &other) {
  const bool inside = point.x >= 0 && point.x < size.x && point.y >= 0 && point.y < size.y &&
                      point.z >= 0 && point.z < size.z;
  return inside ? point : other;
}

Lattice GenerateMeshZviews(const Volume<Fvector3d> &field, int step, int sliceStep) {
  Lattice lattice;
  for (int k = 0; k < field.slices(); k += sliceStep) {
    printf("k=%d\n", k);
    addPlane(lattice, field, {0, 0, k}, {step, 0, 0}, {0, step, 0},
             [](int v, int nextRow, int previousRow, int nextColumn, int previousColumn) {
               // At a border the replaced neighbour is `v`, so that face is a single point and
               // each node still gives four faces.
               return std::vector<Ivector3d>{{v, nextRow, nextRow},
                                             {v, nextColumn, nextColumn},
                                             {v, previousRow, previousRow},
                                             {v, previousColumn, previousColumn}};
             });
  }
  printf("Finish generating ver (%d), and faces (%d).\n", int(lattice.positions.size()),
         int(lattice.faces.size()));
  return lattice;
}

Lattice GenerateMeshCrossView(const Volume<Fvector3d> &field, const Ivector3d &voxel, int step) {
  // The triangles go round the node in one direction, so all have the same winding. At a border,
  // those with a replaced neighbour have no area.
  const auto triangles = [](int v, int next1, int previous1, int next2, int previous2) {
    return std::vector<Ivector3d>{
        {v, next1, next2}, {v, next2, previous1}, {v, previous1, previous2}, {v, previous2, next1}};
  };
  const Ivector3d alongRows = {step, 0, 0}, alongColumns = {0, step, 0}, alongSlices = {0, 0, step};
  Lattice lattice;
  addPlane(lattice, field, {0, 0, voxel.z}, alongRows, alongColumns, triangles);
  addPlane(lattice, field, {voxel.x, 0, 0}, alongSlices, alongColumns, triangles);
  addPlane(lattice, field, {0, voxel.y, 0}, alongSlices, alongRows, triangles);
  puts("Finish generating ver, and faces.");
  return lattice;
}

SurfaceScene latticeScene(const Volume<Fvector3d> &field, const Volume<unsigned char> &greyImage,
                          const SurfaceOptions &options) {
  const Ivector3d size = sizeOf(field);
  // 64 rows give step 6 and nodes in rows 0, 6, ... 60. The lower limit of 1 keeps the loops
  // advancing in small volumes.
  const int step = std::max(1, size.x / 10), sliceStep = std::max(1, size.z / 4);
  // The number of entries in a vertex colour file. It can be larger than the number of nodes.
  const int vertices =
      ((size.x - 1) / step + 1) * ((size.y - 1) / step + 1) * (size.z / sliceStep + 1);
  printf(" current_faces=%d\n current_vertices=%d\n\n", 4 * vertices, vertices);
  printf("selected position: (%d,%d,%d)\n", size.x / 2, size.y / 2, size.z / 2);

  Lattice lattice = GenerateMeshZviews(field, step, sliceStep);
  // Needs the complete faces, so it comes before hiding collapses some of them and before
  // `lattice` is moved from.
  const NeighbourRows neighbours = Determine_nbr(lattice.faces, int(lattice.positions.size()));
  SurfaceScene scene;
  scene.positions = std::move(lattice.positions);
  // With 20 slices, sliceStep is 5 and the grids lie in slices 0, 5, 10 and 15, but `vertices`
  // allows for 20 / 5 + 1 = 5 grids. The padding makes the positions as long as the colour arrays;
  // no face names the added entries.
  scene.positions.resize(vertices);
  scene.faces = std::move(lattice.faces);
  hideByOptions(scene, neighbours, options);

  scene.centre = {float(size.x / 2), float(size.y / 2), float(size.z / 2)};
  scene.rotation = options.ang;
  scene.whiteBackground = options.whiteBackground;
  scene.red = scene.green = scene.blue = std::vector<float>(vertices, options.colorSurf);
  puts("color set!");
  for (int v = 0; v < vertices && greyImage.size(); v++) {
    const Fvector3d &p = scene.positions[v];
    const Ivector3d voxel = {limitToVoxel<int>(p.x), limitToVoxel<int>(p.y),
                             limitToVoxel<int>(p.z)};
    if (!greyImage.contains(voxel)) continue;
    // Intensity 0 gives 0.05 rather than black, 100 gives about 0.76, and values from 135 upwards
    // exceed 1.
    const float grey = 0.05 + greyImage[voxel] / 255.0 * 1.8;
    paint(scene, v, {grey, grey, grey});
  }
  if (greyImage.size()) puts("color set!");

  scaleAbout(scene.centre, scene.positions, options.shift, options.zoom_ratio, options.ratio);
  computeNormals(scene, options.lightingInverse);
  paintByOptions(scene, options);
  return scene;
}
