// Synthetic triangulated surfaces, and functions that write them as text and mesh files. Tests that
// use them must link the mesh library.
#pragma once

#include <cmath>
#include <map>
#include <string>
#include <vector>

#include "lib/mesh/mesh_graph.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/program/files.h"

struct Surface {
  std::vector<Fvector3d> positions;  // row, column, slice
  Faces faces;
};

struct BallShape {
  Fvector3d centre = {0, 0, 0};
  float radius = 1;
  Fvector3d axes = {1, 1, 1};  // scale factors, for ellipsoids
};

// Divides each edge of a solid's faces into `parts` parts and moves the vertices onto a sphere. The
// solid must be centred at the origin.
inline Surface dividedSolid(const Surface &solid, int parts, const BallShape &shape) {
  Surface ball;
  // A vertex on an edge or corner belongs to several faces. It is identified by the corners of the
  // solid and their weights.
  std::map<std::map<int, int>, int> known;
  auto vertex = [&](const Ivector3d &face, int b, int c) {
    std::map<int, int> shares = {{face.x, parts - b - c}, {face.y, b}, {face.z, c}};
    Fvector3d p = {0, 0, 0};
    for (auto share = shares.begin(); share != shares.end();) {
      p = p + solid.positions[share->first] * share->second;
      share = share->second ? std::next(share) : shares.erase(share);
    }
    const auto [at, isNew] = known.insert({shares, int(ball.positions.size())});
    if (isNew) {
      p = dividedByLength(p, Fvector3dmag(p)) * shape.radius;
      ball.positions.push_back(
          shape.centre + Fvector3d{p.x * shape.axes.x, p.y * shape.axes.y, p.z * shape.axes.z});
    }
    return at->second;
  };
  for (const Ivector3d &face : solid.faces)
    for (int b = 0; b < parts; b++)
      for (int c = 0; b + c < parts; c++) {
        ball.faces.push_back({vertex(face, b, c), vertex(face, b + 1, c), vertex(face, b, c + 1)});
        if (b + c < parts - 1)
          ball.faces.push_back(
              {vertex(face, b + 1, c), vertex(face, b + 1, c + 1), vertex(face, b, c + 1)});
      }
  return ball;
}

// A ball made from an octahedron by dividing each face into four, `times` times over. It has
// 4^(times + 1) + 2 vertices with at most 6 neighbours each.
inline Surface octahedronBall(int times, const BallShape &shape = {}) {
  const Surface octahedron = {
      {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}},
      {{0, 2, 4}, {2, 1, 4}, {1, 3, 4}, {3, 0, 4}, {2, 0, 5}, {1, 2, 5}, {3, 1, 5}, {0, 3, 5}}};
  return dividedSolid(octahedron, 1 << times, shape);
}

// A geodesic sphere with 10 * parts^2 + 2 vertices, which are nearly evenly spaced.
inline Surface icosahedronBall(int parts, const BallShape &shape = {}) {
  const float g = (1 + std::sqrt(5.0f)) / 2;
  const Surface icosahedron = {
      {{-1, g, 0},
       {1, g, 0},
       {-1, -g, 0},
       {1, -g, 0},
       {0, -1, g},
       {0, 1, g},
       {0, -1, -g},
       {0, 1, -g},
       {g, 0, -1},
       {g, 0, 1},
       {-g, 0, -1},
       {-g, 0, 1}},
      {{0, 11, 5},  {0, 5, 1},  {0, 1, 7},  {0, 7, 10}, {0, 10, 11}, {1, 5, 9}, {5, 11, 4},
       {11, 10, 2}, {10, 7, 6}, {7, 1, 8},  {3, 9, 4},  {3, 4, 2},   {3, 2, 6}, {3, 6, 8},
       {3, 8, 9},   {4, 9, 5},  {2, 4, 11}, {6, 2, 10}, {8, 6, 7},   {9, 8, 1}}};
  return dividedSolid(icosahedron, parts, shape);
}

// A flat square of side^2 vertices, one voxel apart, in one slice.
inline Surface sheet(int side, float slice) {
  Surface surface;
  for (int i = 0; i < side; i++)
    for (int j = 0; j < side; j++) {
      surface.positions.push_back({float(i), float(j), slice});
      const int v = i * side + j;
      if (i == 0 || j == 0) continue;
      surface.faces.push_back({v, v - 1, v - side});
      surface.faces.push_back({v - 1, v - side - 1, v - side});
    }
  return surface;
}

// Joins two surfaces in one mesh, as separate parts.
inline Surface joined(Surface first, const Surface &second) {
  const int offset = int(first.positions.size());
  first.positions.insert(first.positions.end(), second.positions.begin(), second.positions.end());
  for (const Ivector3d &face : second.faces)
    first.faces.push_back({face.x + offset, face.y + offset, face.z + offset});
  return first;
}

// Writes a text isosurface, with positions as (column, row, slice). Vertices are numbered from
// `firstVertex`.
inline void writeTextSurface(const std::string &path, const Surface &surface, int firstVertex = 1) {
  OutputFile text(path);
  text.print("%d\n", int(surface.positions.size()));
  for (const Fvector3d &p : surface.positions) text.print("%f %f %f\n", p.y, p.x, p.z);
  text.print("%d\n", int(surface.faces.size()));
  for (const Ivector3d &face : surface.faces)
    text.print("%d %d %d\n", face.x + firstVertex, face.y + firstVertex, face.z + firstVertex);
  text.close();
}

// Writes the two mesh files and returns the value for option -h.
inline int writeMesh(const std::string &vertexPath, const std::string &facePath,
                     const Surface &surface) {
  const NeighbourRows neighbours = Determine_nbr(surface.faces, int(surface.positions.size()));
  writeMeshVertices(vertexPath, surface.positions,
                    reversed(find_norms_byFaces(surface.positions, surface.faces)), neighbours);
  writeFaces(facePath, surface.faces);
  return neighbours.max_nbr();
}
