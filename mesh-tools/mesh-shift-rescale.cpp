// Moves a mesh by an affine map along each axis.
#include "lib/mesh/mesh_files.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] =
    R"(USAGE: mesh-shift-rescale MDL.ver.norm.nbr MDL.ver.norm.nbr 
	 -h <int>             : number of maximum neighborhood
	 -s <int>,<int>,<int> : shift surface
	 -V <float>,<float>,<float>:  voxel dimensions (0.9375x0.9375x1.5)
	 -c <float>,<float>,<float>:  center of surface (128x128x18)
)";

}  // namespace

int main(int argc, char **argv) {
  int max_nbr = 10;
  Fvector3d shift = {0, 0, 0}, ratio = {1, 1, 1}, center = {0, 0, 0};
  readCommandLine(argc, argv, 2, usage,
                  {{'h', &max_nbr},
                   {'s', &shift.x, &shift.y, &shift.z},
                   {'V', &ratio.x, &ratio.y, &ratio.z},
                   {'c', &center.x, &center.y, &center.z}});
  printf(" max_nbr=%d\n shiftX=%f\n shiftY=%f\n shiftZ=%f\n", max_nbr, shift.x, shift.y, shift.z);
  printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n", ratio.x, ratio.y, ratio.z);
  printf(" centerX=%f\n centerY=%f\n centerZ=%f\n", center.x, center.y, center.z);

  puts(argv[1]);
  MeshVertices mesh = readMeshVertices(argv[1], max_nbr);
  printf("%d\n", mesh.count());
  for (Fvector3d &p : mesh.positions)
    p = {shift.x + (p.x - center.x) * ratio.x, shift.y + (p.y - center.y) * ratio.y,
         shift.z + (p.z - center.z) * ratio.z};
  puts(argv[2]);
  checkPositions(argv[2], mesh.positions);
  writeMeshVertices(argv[2], mesh);
  return 0;
}
