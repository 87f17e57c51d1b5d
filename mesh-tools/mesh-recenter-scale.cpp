// Shrinks a mesh and moves it to the centroid of a volume's tissue.
#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

namespace {

// `side` is the width and height of a slice, and half of it is the mesh point that moves to the
// tissue centre. A voxel equal to `darkest` is not tissue.
constexpr int side = 256, darkest = 10;

}  // namespace

// Loads the volume and the mesh, finds the centroid of the bright voxels, and maps every vertex so
// that the middle of the volume lands on it.
int main(int argc, char **argv) {
  int max_nbr = 10;
  bool identical = false;
  float scaling = 1.8;
  Fvector3d center = {128, 128, 62};
  readOptionLines(argc, argv, 2,
                  "<BrainImage_fileName> <Tulv.ver.norm.nbr>" + slicesOf256 +
                      "\n\tThe mesh's point (128, 128, middle slice) moves to the centre of the "
                      "voxels above 10. The normals don't change.",
                  {{'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr},
                   {'s',
                    "factor by which the mesh shrinks within slices; across slices it shrinks by "
                    "twice this factor",
                    &scaling},
                   {'i', "overwrite the mesh file; by default the result is written to NAME.transf",
                    &identical},
                   Option('c', [&](const char *value) {  // printed but not used
                     readNumbers<'x'>(value, &center.x, &center.y, &center.z);
                   })});
  printf("\n\n max_nbr=%d\n center (%f,%f,%f)\n scaling=%f\n identical=%d\n\n", max_nbr, center.x,
         center.y, center.z, scaling, identical);

  const auto volume = ReadImg<unsigned char>(argv[1], side, side);
  puts(argv[2]);
  MeshVertices mesh = readMeshVertices(argv[2], max_nbr);
  printf("current_vertices=%d\n\n", mesh.count());
  const Centroid tissue = contentCentroid(volume, darkest);
  if (tissue.empty())
    fail("%s: no voxel is above %d, so the tissue has no centre", argv[1], darkest);
  // Replaces the centre printed above. With a tissue centre of (120,130,60), 124 slices and
  // scaling 1.8, the point (146,128,80) becomes (130,130,65): 18/1.8 = 10 rows, but 18/1.8/2 = 5
  // slices.
  center = tissue.mean();
  printf(" center.x=%f \n center.y=%f \n center.z=%f\n", center.x, center.y, center.z);

  // Slices are assumed to be twice as thick as voxels are wide.
  for (Fvector3d &p : mesh.positions)
    p = {center.x + (p.x - side / 2) / scaling, center.y + (p.y - side / 2) / scaling,
         center.z + (p.z - volume.slices() / 2) / scaling / 2};
  const std::string output = std::string(argv[2]) + (identical ? "" : ".transf");
  // A scaling close to 0 makes the quotients huge or infinite. The check comes before the write,
  // which replaces the input if `identical` is set.
  checkPositions(output, mesh.positions, "; is option -s too small?");
  writeMeshVertices(output, mesh);
  printf("\n\n%s saved\n", output.c_str());
  return 0;
}
