/*
 * Loads, checks and saves triangulated surfaces as raw arrays. The vertex count is derived from
 * the file length and max_nbr, and every row is then checked, so that the neighbours can serve as
 * indices. The mesh must be read before its faces, which are tested against its vertex count and
 * rows. max_nbr itself travels in a separate text file.
 */
#include "lib/mesh/mesh_files.h"

#include <algorithm>
#include <cmath>

#include "lib/program/files.h"

namespace {

std::string askForSlots(char option) {
  return std::string("; is option -") + option + " right for this mesh?";
}

}  // namespace

NeighbourRows::NeighbourRows(int vertices, int max_nbr)
    : vertices_(vertices), max_nbr_(max_nbr), table_(size_t(vertices) * (max_nbr + 1)) {
  // An index of -1 marks an empty row. With max_nbr 3 a row takes 4 ints, so the index of vertex 2
  // is at 2 * 4 + 3 = 11.
  for (int v = 0; v < vertices; v++) table_[size_t(v) * (max_nbr + 1) + max_nbr] = -1;
}

// Raises the index of the last used slot, then stores the neighbour there, so the first one goes
// to slot 0. The row must have a free slot: this is not checked, and in a full row the neighbour
// would overwrite the index.
void NeighbourRows::append(int vertex, int neighbour) {
  int *row = &table_[size_t(vertex) * (max_nbr_ + 1)];
  row[++row[max_nbr_]] = neighbour;
}

MeshVertices readMeshVertices(const std::string &path, int max_nbr, char option) {
  if (max_nbr < 1) fail("option -%c: a vertex cannot have %d neighbours", option, max_nbr);
  const std::string advice = askForSlots(option);
  InputFile file(path);
  // Each vertex takes a position, a normal and max_nbr + 1 ints. 1LL makes the sum 64-bit, so that
  // the largest max_nbr cannot overflow it.
  const int vertices = int(file.length() / (2 * sizeof(Fvector3d) + (max_nbr + 1LL) * sizeof(int)));
  if (vertices == 0)
    fail("%s: is too short for a vertex with %d neighbours%s", path.c_str(), max_nbr,
         advice.c_str());
  MeshVertices mesh{std::vector<Fvector3d>(vertices), std::vector<Fvector3d>(vertices),
                    NeighbourRows(vertices, max_nbr)};
  file.readAll(mesh.positions.data(), vertices);
  file.readAll(mesh.normals.data(), vertices);
  file.readAll(mesh.neighbours.table().data(), mesh.neighbours.table().size());

  const std::vector<int> &rows = mesh.neighbours.table();
  for (size_t row = 0; row < rows.size(); row += max_nbr + 1) {
    const int last = rows[row + max_nbr];
    // -1 is an empty row, max_nbr - 1 a full one. This test comes first because `last` bounds the
    // loop below. Slots after it are unused and may hold anything.
    bool sound = last >= -1 && last < max_nbr;
    for (int slot = 0; sound && slot <= last; slot++)
      sound = rows[row + slot] >= 0 && rows[row + slot] < vertices;
    if (!sound)
      fail("%s: vertex %d has no valid list of up to %d neighbours%s", path.c_str(),
           int(row / (max_nbr + 1)), max_nbr, advice.c_str());
  }
  checkPositions(path, mesh.positions, advice.c_str());
  return mesh;
}

Faces readFaces(const std::string &path, const MeshVertices &mesh) {
  const int vertices = mesh.count();
  Faces faces = readItems<Ivector3d>(path);
  if (faces.empty()) fail("%s: contains no triangles", path.c_str());
  for (const Ivector3d &face : faces)
    for (int corner : {face.x, face.y, face.z})
      if (corner < 0 || corner >= vertices)
        fail("%s: triangle %d refers to vertex %d, but the mesh has only %d vertices%s",
             path.c_str(), int(&face - faces.data()), corner, vertices, askForSlots('h').c_str());
  // Looks up one edge per triangle, from x to y. Using face.x as an index relies on the corner
  // check above.
  const auto isForeign = [&](const Ivector3d &face) {
    if (face.x == face.y) return false;  // merged vertices leave such triangles
    const auto neighbours = mesh.neighbours[face.x];
    return std::find(neighbours.begin(), neighbours.end(), face.y) == neighbours.end();
  };
  if (std::any_of(faces.begin(), faces.end(), isForeign))
    warn("%s: connects vertices that are not neighbours; does it belong to another mesh?",
         path.c_str());
  return faces;
}

void writeMeshVertices(const std::string &path, const std::vector<Fvector3d> &positions,
                       const std::vector<Fvector3d> &normals, const NeighbourRows &neighbours) {
  OutputFile file(path);
  file.write(positions.data(), positions.size());
  file.write(normals.data(), normals.size());
  file.write(neighbours.table().data(), neighbours.table().size());
  file.close();
}

void writeMeshVertices(const std::string &path, const MeshVertices &mesh) {
  writeMeshVertices(path, mesh.positions, mesh.normals, mesh.neighbours);
}

void writeFaces(const std::string &path, const Faces &faces) {
  OutputFile file(path);
  file.write(faces.data(), faces.size());
  file.close();
}

std::vector<Fvector3d> reversed(std::vector<Fvector3d> normals) {
  for (Fvector3d &n : normals) n = {-n.x, -n.y, -n.z};
  return normals;
}

void checkPositions(const std::string &path, const std::vector<Fvector3d> &positions,
                    const char *advice) {
  constexpr float farthest = 1e6;
  // The negated comparison also catches NaN, for which `<=` is false.
  for (const Fvector3d &p : positions)
    for (float coordinate : {p.x, p.y, p.z})
      if (!(std::fabs(coordinate) <= farthest))
        fail("%s: vertex %d has the invalid coordinate %g%s", path.c_str(),
             int(&p - positions.data()), coordinate, advice);
}

Fvector3d meanPosition(const std::vector<Fvector3d> &positions) {
  Fvector3d sum = {0, 0, 0};
  for (const Fvector3d &p : positions) sum = sum + p;
  return sum / positions.size();
}

void SaveMaxNbrSize(const std::string &path, int max_nbr) {
  OutputFile file(path);
  file.print("%d\n", max_nbr);
  file.close();
}

int readMaxNbrSize(const std::string &path) {
  InputFile file(path);
  int max_nbr;
  // An empty file or one that starts with other text fails the first test, so max_nbr is never
  // compared while unset.
  if (fscanf(file.stream(), "%d", &max_nbr) != 1 || max_nbr < 1)
    fail("%s: does not contain a number of neighbours", path.c_str());
  return max_nbr;
}
