// Writes the vertices of a mesh, or points spread over its triangles, as a point list.
#include <cstdlib>

#include "lib/mesh/triangle_samples.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

// Reads a mesh and writes a bare list of points, each row, column and slice. A density of 1 or
// less writes the vertices as one block; a higher one also reads a face file and streams the
// sample points of each triangle.
int main(int argc, char **argv) {
  int max_nbr = 10, DensityRate = 1;
  std::string facePath;
  auto readDensity = [&](const char *value) {
    char *end;
    DensityRate = int(strtol(value, &end, 10));
    if (end == value || (DensityRate > 1 && *end != ',')) failForOption('d', value);
    // The text "4,a.faces" gives density 4 and path "a.faces", because `end` stops at the comma. A
    // plain "1" passes without a path, since no faces are read then.
    if (*end) facePath = end + 1;
  };
  readOptionLines(argc, argv, 2,
                  "<Tulv.ver.norm.nbr> <output-Tulv.ver>\n\tWrites row, column and slice of each "
                  "vertex, as 32-bit floats.",
                  {{'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr},
                   {Option('d', readDensity),
                    "instead of the vertices, write points on the triangles of this face file; "
                    "each edge is divided into <int> steps, at least 2",
                    {"<int>,<Tulv.faces.hi>", ""}}});
  printf("max_nbr=%d\nDensityRate=%d\n", max_nbr, DensityRate);
  const MeshVertices mesh = readMeshVertices(argv[1], max_nbr);
  printf("current_ver=%d\n", mesh.count());

  Faces faces;
  if (DensityRate > 1) {
    puts(facePath.c_str());
    faces = readFaces(facePath, mesh);
    printf(" current_faces=%d\n", int(faces.size()));
  }
  OutputFile list(argv[2]);
  if (DensityRate <= 1) list.write(mesh.positions.data(), mesh.positions.size());
  // `faces` is still empty at density 1 or below, so only one of these two steps writes.
  for (const auto &[a, b, c] : faces)
    sampleTriangle(mesh.positions[a], mesh.positions[b], mesh.positions[c], DensityRate,
                   [&](const Fvector3d &p) { list.value(p); });
  list.close();
  return 0;
}
