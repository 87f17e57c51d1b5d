// Joins two text isosurfaces.
#include <algorithm>

#include "lib/mesh/text_surface.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

namespace {

// Joins two surfaces by writing the vertices of both in order, then the triangles of both, with
// the corners of the second raised by the number of vertices in the first. Both files are read and
// compared before the output is opened. The comparison runs twice with the roles swapped, because
// one call detects only one of the two possible mixtures.
TextSurface read(const char *path) {
  const TextSurface surface = readTextSurface(path);
  printf("%d\n%5d\n", int(surface.vertices.size()), int(surface.faces.size()));
  return surface;
}

bool hasCorner(const TextSurface &surface, int vertex) {
  return std::any_of(surface.faces.begin(), surface.faces.end(), [&](const Ivector3d &face) {
    return face.x == vertex || face.y == vertex || face.z == vertex;
  });
}

// Ends the program if one file numbers its vertices from 0 and the other from 1: in the joined
// file, the corners of one surface would be off by one.
void refuseMixedCounts(const TextSurface &fromZero, const char *zeroPath,
                       const TextSurface &fromOne, const char *onePath) {
  // With n vertices, corner 0 can occur only when counting from 0, and corner n only when counting
  // from 1. A file that uses neither leaves its numbering open and is let through.
  if (hasCorner(fromZero, 0) && hasCorner(fromOne, int(fromOne.vertices.size())))
    fail("%s numbers its vertices from 0, but %s from 1: they cannot be joined", zeroPath, onePath);
}

}  // namespace

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 3, "<isosurface_file1> <isosurface_file2> <merged_file>", {});
  const TextSurface surfaces[] = {read(argv[1]), read(argv[2])};
  refuseMixedCounts(surfaces[0], argv[1], surfaces[1], argv[2]);
  refuseMixedCounts(surfaces[1], argv[2], surfaces[0], argv[1]);

  const int vertices = int(surfaces[0].vertices.size() + surfaces[1].vertices.size()),
            faces = int(surfaces[0].faces.size() + surfaces[1].faces.size());
  printf("%d\n%d\n", vertices, faces);
  OutputFile merged(argv[3]);
  merged.print("%d\n", vertices);
  for (const TextSurface &surface : surfaces)
    for (const Fvector3d &p : surface.vertices) merged.print("%f  %f  %f  \n", p.x, p.y, p.z);
  merged.print("%d\n", faces);
  int offset = 0;
  for (const TextSurface &surface : surfaces) {
    for (const Ivector3d &face : surface.faces)
      merged.print("%d %d %d \n", face.x + offset, face.y + offset, face.z + offset);
    // Assigning is enough for two surfaces; a third would need the sum. After a first surface of
    // 100 vertices, corner 1 of the second is written as 101.
    offset = int(surface.vertices.size());
  }
  merged.close();
  puts("file read and merged!");
  return 0;
}
