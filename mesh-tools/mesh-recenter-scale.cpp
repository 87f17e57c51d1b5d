// Places a mesh about the centroid of a volume's tissue.
#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

namespace {

constexpr int side = 256, darkest = 10;

}  // namespace

int main(int argc, char **argv) {
  int max_nbr = 10;
  bool identical = false;
  float scaling = 1.8;
  Fvector3d center = {128, 128, 62};
  readOptionLines(
      argc, argv, 2, "<BrainImage_fileName> <Tulv.ver.norm.nbr>" + slicesOf256,
      {{'h', "neighbours for which the mesh has room", &max_nbr},
       {'s', "the mesh becomes so many times smaller, across slices twice that", &scaling},
       {'i', "write over the mesh; else into a file with .transf behind its name", &identical},
       Option('c', [&](const char *value) {  // only for the log
         readNumbers<'x'>(value, &center.x, &center.y, &center.z);
       })});
  printf("\n\n max_nbr=%d\n center (%f,%f,%f)\n scaling=%f\n identical=%d\n\n", max_nbr, center.x,
         center.y, center.z, scaling, identical);

  const auto volume = ReadImg<unsigned char>(argv[1], side, side);
  puts(argv[2]);
  MeshVertices mesh = readMeshVertices(argv[2], max_nbr);
  printf("current_vertices=%d\n\n", mesh.count());
  const Centroid tissue = contentCentroid(volume, darkest);
  if (tissue.empty()) fail("%s: no voxel above %d, so no centre", argv[1], darkest);
  center = tissue.mean();
  printf(" center.x=%f \n center.y=%f \n center.z=%f\n", center.x, center.y, center.z);

  // Slices are twice as thick as voxels are wide.
  for (Fvector3d &p : mesh.positions)
    p = {center.x + (p.x - side / 2) / scaling, center.y + (p.y - side / 2) / scaling,
         center.z + (p.z - volume.slices() / 2) / scaling / 2};
  const std::string output = std::string(argv[2]) + (identical ? "" : ".transf");
  checkPositions(output, mesh.positions, "; is option -s too small?");
  writeMeshVertices(output, mesh);
  printf("\n\n%s saved\n", output.c_str());
  return 0;
}
