// Deforms a fine mesh in the same way as a coarse mesh of the same shape.
#include "lib/mesh/mesh_files.h"
#include "lib/mesh/nearest_point.h"
#include "lib/program/option_lines.h"

namespace {

const char purpose[] =
    "Estimate <deformed high_MDL.ver.norm.nbr> according to <deformed low_MDL.ver.norm.nbr>, by "
    "using relation between <high_MDL.ver.norm.nbr> and <low_MDL.ver.norm.nbr>";

MeshVertices open(const char *path, int max_nbr, char option) {
  printf("Open: %s\n", path);
  return readMeshVertices(path, max_nbr, option);
}

// Moves each position by the displacement of the nearest coarse vertex.
void deform(std::vector<Fvector3d> &positions, const std::vector<Fvector3d> &coarse,
            const std::vector<Fvector3d> &coarseDeformed) {
  // The search runs on the undeformed coarse mesh, because the fine vertices still lie at the
  // place of that mesh.
  const NearestPoints nearest(coarse);
  for (Fvector3d &p : positions) {
    // The callback returns the squared distance, which ranks candidates like the distance itself
    // and needs no square root.
    const auto found = nearest.nearest(p, NearestPoints::anywhere, [&](int i) {
      const Fvector3d d = p - coarse[i];
      return d.x * d.x + d.y * d.y + d.z * d.z;
    });
    // The negated comparison also holds for NaN, so a vertex with unusable coordinates stops the
    // program too.
    if (!(found.distance < 1e9))
      fail("vertex %d of the high-resolution mesh is too far from the low-resolution mesh",
           int(&p - positions.data()));
    // The index found in one coarse mesh is used in both, so their vertices must have the same
    // order. If the nearest coarse vertex moves from (10,10,5) to (12,10,5), a fine vertex at
    // (10.4,11,5) goes to (12.4,11,5). Replacing p in place is harmless to later vertices, which
    // are compared with the coarse mesh only.
    p = p + (coarseDeformed[found.index] - coarse[found.index]);
  }
}

}  // namespace

int main(int argc, char **argv) {
  int low_max_nbr = 10, high_max_nbr = 10;
  readOptionLines(argc, argv, 4,
                  "<high_MDL.ver.norm.nbr> <deformed high_MDL.ver.norm.nbr> <low_MDL.ver.norm.nbr> "
                  "<deformed low_MDL.ver.norm.nbr>\n\tThe result is written to <deformed "
                  "high_MDL.ver.norm.nbr>.\n\tThe two undeformed meshes must lie at the same "
                  "place. Each vertex moves like the nearest one of the low-resolution mesh, so "
                  "the result has steps if that mesh is much coarser. The normals don't change.",
                  {{'h', "maximum number of neighbours per vertex in the low-resolution mesh files",
                    &low_max_nbr},
                   {'H', "maximum number of neighbours per vertex in the high-resolution mesh file",
                    &high_max_nbr}});
  printf("\n\n\n%s\n\n low_max_nbr=%d\n high_max_nbr=%d\n", purpose, low_max_nbr, high_max_nbr);
  MeshVertices high = open(argv[1], high_max_nbr, 'H');
  printf("high_current_vertices=%d\n\n", high.count());
  const MeshVertices low = open(argv[3], low_max_nbr, 'h');
  printf("low_current_vertices=%d\n\n", low.count());
  const MeshVertices lowDeformed = open(argv[4], low_max_nbr, 'h');
  // `deform` indexes both coarse meshes with the same number, so a shorter deformed mesh would be
  // read past its end.
  if (lowDeformed.count() != low.count())
    fail("%s: has %d vertices, but %s has %d", argv[4], lowDeformed.count(), argv[3], low.count());

  puts("\nDetermining deformation ...");
  deform(high.positions, low.positions, lowDeformed.positions);
  puts("Done!\n");
  printf("Save: %s\n", argv[2]);
  // Only the positions in `high` have changed; its neighbours are written as they were read.
  writeMeshVertices(argv[2], high);
  return 0;
}
