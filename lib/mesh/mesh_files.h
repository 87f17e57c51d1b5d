// Triangulated surfaces and their files.
//
// A mesh vertex file has no header: all positions (row, column, slice in voxels), all normals with
// their signs reversed, and one neighbour row a vertex. A row has max_nbr slots and a last one with
// the index of the last slot in use. max_nbr is not stored: users give it with option -h, and with
// a wrong one nothing fits. So the reader checks every row and every position.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/vectors.h"

class NeighbourRows {
 public:
  // The neighbours of one vertex, in the order of its row.
  struct Neighbours {
    const int *slots;
    int count;
    const int *begin() const { return slots; }
    const int *end() const { return slots + count; }
    int size() const { return count; }
    int operator[](int k) const { return slots[k]; }
    // The neighbour behind the k-th, the first one behind the last.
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

  // All rows as they stand in the file.
  std::vector<int> &table() { return table_; }
  const std::vector<int> &table() const { return table_; }

 private:
  int vertices_ = 0, max_nbr_ = 0;
  std::vector<int> table_;
};

// What a mesh vertex file holds. The normals keep the file's signs.
struct MeshVertices {
  std::vector<Fvector3d> positions, normals;
  NeighbourRows neighbours;
  int count() const { return int(positions.size()); }
};

using Faces = std::vector<Ivector3d>;  // the three corners of each triangle, counted from 0

// The model's mesh, as contour-mesh-import names it.
constexpr char modelVertexFile[] = "MDL.ver.norm.nbr";
constexpr char modelFaceFile[] = "MDL.faces.hi";

// Both end the program when the file does not hold such a mesh, and name the option that may be
// wrong.
MeshVertices readMeshVertices(const std::string &path, int max_nbr, char option = 'h');
Faces readFaces(const std::string &path, int vertices);

void writeMeshVertices(const std::string &path, const std::vector<Fvector3d> &positions,
                       const std::vector<Fvector3d> &normals, const NeighbourRows &neighbours);
void writeMeshVertices(const std::string &path, const MeshVertices &mesh);
void writeFaces(const std::string &path, const Faces &faces);

// The other sign: from normals to those of a file, and back.
std::vector<Fvector3d> reversed(std::vector<Fvector3d> normals);

// Ends the program when a position is not a number or so far away that no volume reaches it.
void checkPositions(const std::string &path, const std::vector<Fvector3d> &positions,
                    const char *advice = "");

// Added up in single precision, which programs print and place meshes by.
Fvector3d meanPosition(const std::vector<Fvector3d> &positions);

// The neighbour bound file holds the max_nbr of the mesh beside it.
constexpr char neighbourBoundFile[] = "Tulv.max_nbr.h";
void SaveMaxNbrSize(const std::string &path, int max_nbr);
int readMaxNbrSize(const std::string &path = neighbourBoundFile);
