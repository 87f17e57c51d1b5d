// Triangulated surfaces and their files.
//
// A mesh vertex file has no header. It contains all positions (row, column, slice, in voxels), then
// all outward normals, then one neighbour row per vertex. A row has max_nbr slots, followed by the
// index of the last slot in use. max_nbr is not stored; users specify it, normally with option -h.
// A wrong value would garble the mesh, so the reader checks every row and every position.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/vectors.h"

class NeighbourRows {
 public:
  // The neighbours of one vertex, in file order.
  struct Neighbours {
    const int *slots;
    int count;
    const int *begin() const { return slots; }
    const int *end() const { return slots + count; }
    int size() const { return count; }
    int operator[](int k) const { return slots[k]; }
    // The neighbour after the k-th. The last one is followed by the first.
    int after(int k) const { return slots[(k + 1) % count]; }
  };

  NeighbourRows() = default;
  NeighbourRows(int vertices, int max_nbr);

  int vertices() const { return vertices_; }
  int max_nbr() const { return max_nbr_; }
  Neighbours operator[](int vertex) const {
    const int *row = &table_[size_t(vertex) * (max_nbr_ + 1)];
    return {row, row[max_nbr_] + 1};
  }
  void append(int vertex, int neighbour);

  // All rows, laid out as in the file.
  std::vector<int> &table() { return table_; }
  const std::vector<int> &table() const { return table_; }

 private:
  int vertices_ = 0, max_nbr_ = 0;
  std::vector<int> table_;
};

// The contents of a mesh vertex file.
struct MeshVertices {
  std::vector<Fvector3d> positions, normals;
  NeighbourRows neighbours;
  int count() const { return int(positions.size()); }
};

using Faces = std::vector<Ivector3d>;  // the three corners of each triangle, counted from 0

// The mesh files written by contour-mesh-import.
constexpr char modelVertexFile[] = "MDL.ver.norm.nbr";
constexpr char modelFaceFile[] = "MDL.faces.hi";

// Both functions end the program if the file does not contain a valid mesh. `option` is the letter
// of the program's option for max_nbr. The error message asks the user to check this option.
MeshVertices readMeshVertices(const std::string &path, int max_nbr, char option = 'h');
// Warns if the triangles belong to another mesh.
Faces readFaces(const std::string &path, const MeshVertices &mesh);

void writeMeshVertices(const std::string &path, const std::vector<Fvector3d> &positions,
                       const std::vector<Fvector3d> &normals, const NeighbourRows &neighbours);
void writeMeshVertices(const std::string &path, const MeshVertices &mesh);
void writeFaces(const std::string &path, const Faces &faces);

// Reverses the direction of the normals. Mesh files store outward normals, but find_norms_byFaces
// and the surface fits use inward ones.
std::vector<Fvector3d> reversed(std::vector<Fvector3d> normals);

// Ends the program if a coordinate is not a number or too large for any volume. `advice` is
// appended to the message.
void checkPositions(const std::string &path, const std::vector<Fvector3d> &positions,
                    const char *advice = "");

// Sums in single precision on purpose: printed values and mesh positions depend on the rounding.
Fvector3d meanPosition(const std::vector<Fvector3d> &positions);

// This file stores max_nbr for the mesh in the same folder.
constexpr char neighbourBoundFile[] = "Tulv.max_nbr.h";
void SaveMaxNbrSize(const std::string &path, int max_nbr);
int readMaxNbrSize(const std::string &path = neighbourBoundFile);
