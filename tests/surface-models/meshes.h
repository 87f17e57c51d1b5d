// Closed surfaces for tests, and functions that write them as models.
#pragma once

#include <cmath>
#include <map>

#include "lib/mesh/mesh_graph.h"
#include "lib/numeric/vector_geometry.h"
#include "tests/support/support.h"

// Builds triangle meshes of known shape, so that a test can compare a fitted surface with an exact
// answer, and writes them as model files. A mesh is a list of positions and a list of faces whose
// corners are indices into it. The sphere and the box look up vertices under integer keys, so
// adjacent faces are joined by index, not just by position. Neighbour rows are not stored in the
// mesh but derived from its faces when a model is written.
struct TestMesh {
  std::vector<Fvector3d> positions;
  Faces faces;
};

// Returns a sphere with 10 f^2 + 2 evenly spread vertices and `split` additional ones, each in the
// middle of a face.
inline TestMesh sphere(int f, int split, Fvector3d centre, float radius) {
  const float g = (1 + std::sqrt(5.0f)) / 2;
  const Fvector3d corners[] = {{-1, g, 0}, {1, g, 0}, {-1, -g, 0}, {1, -g, 0},
                               {0, -1, g}, {0, 1, g}, {0, -1, -g}, {0, 1, -g},
                               {g, 0, -1}, {g, 0, 1}, {-g, 0, -1}, {-g, 0, 1}};
  // Corners run counterclockwise seen from outside; the subdivision and the splitting below keep
  // that direction.
  const int triangles[][3] = {{0, 11, 5}, {0, 5, 1},  {0, 1, 7},   {0, 7, 10}, {0, 10, 11},
                              {1, 5, 9},  {5, 11, 4}, {11, 10, 2}, {10, 7, 6}, {7, 1, 8},
                              {3, 9, 4},  {3, 4, 2},  {3, 2, 6},   {3, 6, 8},  {3, 8, 9},
                              {4, 9, 5},  {2, 4, 11}, {6, 2, 10},  {8, 6, 7},  {9, 8, 1}};
  TestMesh mesh;
  // A vertex is identified by its weights for the corners of the solid, so that adjacent triangles
  // share the vertices on their common edge.
  std::map<std::map<int, int>, int> known;
  for (const auto &t : triangles) {
    const auto vertex = [&](int i, int j) {
      std::map<int, int> parts;
      const int shares[] = {f - i - j, i, j};
      Fvector3d p = {0, 0, 0};
      // Zero shares are left out, or an edge vertex would get a different key from each triangle.
      // With f = 2, the middle of edge 5-11 is vertex(1, 1) of the first triangle and vertex(1, 0)
      // of {5, 11, 4}; both give {5: 1, 11: 1}.
      for (int c = 0; c < 3; c++)
        if (shares[c]) parts[t[c]] = shares[c];
      for (const auto &[corner, share] : parts) p = p + corners[corner] * float(share);
      const auto [entry, isNew] = known.insert({parts, int(mesh.positions.size())});
      if (isNew) mesh.positions.push_back(centre + p * float(radius / Fvector3dmag(p)));
      return entry->second;
    };
    for (int i = 0; i < f; i++)
      for (int j = 0; i + j < f; j++) {
        mesh.faces.push_back({vertex(i, j), vertex(i + 1, j), vertex(i, j + 1)});
        // On the last diagonal, vertex(i + 1, j + 1) would have a share of -1, so there is no
        // second triangle.
        if (i + j < f - 1)
          mesh.faces.push_back({vertex(i + 1, j), vertex(i + 1, j + 1), vertex(i, j + 1)});
      }
  }
  // Up to 10 f^2 splits hit only original faces, because new ones go to the end. sphere(2, 8, ...)
  // has 42 + 8 = 50 vertices and 80 + 2 * 8 = 96 faces.
  for (int s = 0; s < split; s++) {
    const Ivector3d t = mesh.faces[s * 2];
    const int middle = int(mesh.positions.size());
    const Fvector3d p =
        (mesh.positions[t.x] + mesh.positions[t.y] + mesh.positions[t.z]) / 3 - centre;
    mesh.positions.push_back(centre + p * float(radius / Fvector3dmag(p)));
    mesh.faces[s * 2] = {t.x, t.y, middle};
    mesh.faces.push_back({t.y, t.z, middle});
    mesh.faces.push_back({t.z, t.x, middle});
  }
  return mesh;
}

// Returns the surface of a box that starts at `corner`. Along each axis, its edges are divided into
// `steps` parts of length `step`.
inline TestMesh box(Fvector3d corner, Ivector3d steps, Fvector3d step) {
  TestMesh mesh;
  // Keys are grid steps rather than coordinates, so rounding cannot separate the vertices that
  // sides share along an edge.
  std::map<std::vector<int>, int> known;
  const int sizes[] = {steps.x, steps.y, steps.z};
  for (int axis = 0; axis < 3; axis++)
    for (int end : {0, sizes[axis]}) {
      const int u = (axis + 1) % 3, v = (axis + 2) % 3;
      const auto vertex = [&](int a, int b) {
        std::vector<int> at(3);
        at[axis] = end;
        at[u] = a;
        at[v] = b;
        const auto [entry, isNew] = known.insert({at, int(mesh.positions.size())});
        if (isNew)
          mesh.positions.push_back(corner +
                                   Fvector3d{at[0] * step.x, at[1] * step.y, at[2] * step.z});
        return entry->second;
      };
      for (int a = 0; a < sizes[u]; a++)
        for (int b = 0; b < sizes[v]; b++) {
          mesh.faces.push_back({vertex(a, b), vertex(a + 1, b), vertex(a, b + 1)});
          mesh.faces.push_back({vertex(a + 1, b), vertex(a + 1, b + 1), vertex(a, b + 1)});
        }
    }
  return mesh;
}

inline TestMesh joined(TestMesh a, const TestMesh &b) {
  // Must be taken before the insertion, as it is the index that b's first vertex gets. Coinciding
  // vertices are not merged, so the parts stay unconnected.
  const int n = int(a.positions.size());
  a.positions.insert(a.positions.end(), b.positions.begin(), b.positions.end());
  for (const auto &[x, y, z] : b.faces) a.faces.push_back({x + n, y + n, z + n});
  return a;
}

// `max_nbr` must cover the vertex with the most neighbours: at most 6 on an unsplit sphere, plus
// one for each split face around a vertex.
inline NeighbourRows rowsOf(const TestMesh &mesh, int max_nbr) {
  const int n = int(mesh.positions.size());
  const NeighbourRows tight = Determine_nbr(mesh.faces, n);
  NeighbourRows rows(n, max_nbr);
  for (int v = 0; v < n; v++)
    for (int u : tight[v]) rows.append(v, u);
  return rows;
}

// Every normal is (0, 0, 1), whatever the shape. `folder` is put directly before the file names,
// so it must end with a separator unless it is empty.
inline void writeModel(const TestMesh &mesh, int max_nbr, const std::string &folder = "") {
  writeMeshVertices(folder + modelVertexFile, mesh.positions,
                    std::vector<Fvector3d>(mesh.positions.size(), {0, 0, 1}),
                    rowsOf(mesh, max_nbr));
  writeFaces(folder + modelFaceFile, mesh.faces);
}

// Deviations inwards and outwards do not cancel out. With radius 0, this is the mean distance from
// the centre. Without points the result is NaN, which fails any EXPECT_LT.
inline double meanDistance(const std::vector<Fvector3d> &points, Fvector3d centre, double radius) {
  double sum = 0;
  for (const Fvector3d &p : points) sum += std::fabs(Fvector3dmag(p - centre) - radius);
  return sum / double(points.size());
}
