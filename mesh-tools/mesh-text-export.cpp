// Writes a mesh as a text isosurface.
#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/vertex_colours.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

namespace {

// Writes y before x, so the column comes first in the text, then row and slice. Coordinates are
// rounded to two decimals.
void printVertex(OutputFile &text, const Fvector3d &p) {
  text.print("%6.2f %6.2f %6.2f\n", p.y, p.x, p.z);
}

// Both layouts hold the same vertices and triangles. They differ only in whether the triangle
// count stands beside the vertex count or just before the triangles.
void writeText(const char *path, const std::vector<Fvector3d> &positions, const Faces &faces,
               bool countsFirst) {
  OutputFile text(path);
  if (countsFirst)
    text.print("%d %d\n", int(positions.size()), int(faces.size()));
  else
    text.print("%d\n", int(positions.size()));
  for (const Fvector3d &p : positions) printVertex(text, p);
  if (!countsFirst) text.print("%d\n", int(faces.size()));
  // Indices count from 0, in the order in which the vertices were written.
  for (const Ivector3d &face : faces) text.print("%d %d  %d\n", face.x, face.y, face.z);
  text.close();
}

// Writes only the first part of the mesh, and those vertices of other parts that have a value of at
// least 1 in the vertex colour file. The triangles go to a separate file.
void writeReduced(const char *path, const MeshVertices &mesh, const Faces &faces) {
  const MeshParts parts = LabelRegionsInModel(mesh.neighbours);
  const std::vector<float> colours = readVertexValues(mesh.count());
  // Any negative value marks a vertex that is left out; the tests below only ask for >= 0.
  std::vector<int> newIndex(mesh.count(), -100);
  // The first part is recognised by its vertex count, so other parts of equal size are kept whole
  // as well.
  std::vector<Fvector3d> retained;
  for (int v = 0; v < mesh.count(); v++)
    if (colours[v] >= 1 || parts.VerNumInTheSameRegionOfCurrentVer[v] == parts.VerNumInRegion[0]) {
      // The new number is the position in `retained`, so the vertices must be written in that
      // order for the triangles to fit.
      newIndex[v] = int(retained.size());
      retained.push_back(mesh.positions[v]);
    }
  const int vertices = int(retained.size());
  printf("TotalEffectiveVertices=%d\n\ntotal new vertices=%d\n", vertices, vertices);

  Faces retainedFaces;
  for (const Ivector3d &face : faces) {
    const Ivector3d renamed = {newIndex[face.x], newIndex[face.y], newIndex[face.z]};
    // A triangle needs all three corners. If vertices 0, 2 and 3 are kept as 0, 1 and 2, the
    // triangle (0,2,3) becomes (0,1,2), while (0,1,2) is dropped.
    if (renamed.x >= 0 && renamed.y >= 0 && renamed.z >= 0) retainedFaces.push_back(renamed);
  }
  printf("original faces=%d\ntotal new faces=%d\n\n", int(faces.size()), int(retainedFaces.size()));

  // The name is fixed, so each reduced export in the same directory replaces the previous
  // triangles.
  OutputFile triangles("faces.velmor");
  triangles.print("%d\n", int(retainedFaces.size()));
  for (const Ivector3d &face : retainedFaces)
    triangles.print("%d  %d  %d\n", face.x, face.y, face.z);
  triangles.close();
  OutputFile text(path);
  text.print("%d\n", vertices);
  for (const Fvector3d &p : retained) printVertex(text, p);
  text.close();
  printf("TotalEffectiveVertices=%d\n", vertices);
}

}  // namespace

// Reads the mesh and its triangles, then writes either everything to one text file or a reduced
// mesh to two.
int main(int argc, char **argv) {
  int max_nbr = 10;
  bool countsFirst = false, reduced = false;
  readOptionLines(
      argc, argv, 3, "<Tulv.ver.norm.nbr?> <Tulv.faces.hi?> <output-Tulv.ver>",
      {{'h',
        "maximum number of neighbours per vertex in the mesh file; a negative value reads it from "
        "Tulv.max_nbr.h",
        &max_nbr},
       {'y', "start the file with both the number of vertices and the number of triangles",
        &countsFirst},
       {'A',
        "write only the first part of the mesh and all parts with as many vertices; of other "
        "parts, write only the vertices with a value of at least 1 in Boundary.Strong.Color; write "
        "the triangles to faces.velmor; no effect with -y",
        &reduced}});
  printf("max_nbr=%d\n%d\n", max_nbr, countsFirst);
  // This has to come before the mesh is read, because the reader needs the real number of
  // neighbours.
  if (max_nbr < 0) {
    max_nbr = readMaxNbrSize();
    printf("max_nbr=%d\n", max_nbr);
  }
  const MeshVertices mesh = readMeshVertices(argv[1], max_nbr);
  printf("current_ver=%d\n", mesh.count());
  const Faces faces = readFaces(argv[2], mesh);
  if (reduced && !countsFirst)
    writeReduced(argv[3], mesh, faces);
  else
    writeText(argv[3], mesh.positions, faces, countsFirst);
  return 0;
}
