// Scales and shifts a mesh along each axis.
#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"

// Takes each vertex relative to `center`, multiplies it by `ratio` and adds `shift`, axis by axis.
// The neighbours and normals pass through unchanged.
int main(int argc, char **argv) {
  int max_nbr = 10;
  // These defaults leave every position as it is.
  Fvector3d shift = {0, 0, 0}, ratio = {1, 1, 1}, center = {0, 0, 0};
  readOptionLines(
      argc, argv, 2, "<input.ver.norm.nbr> <output.ver.norm.nbr>",
      {{'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr},
       {'c', "centre of the scaling: row, column, slice", &center.x, &center.y, &center.z},
       {'V',
        "scale factors for rows, columns, slices; the normals don't change, so they are only right "
        "if the factors are equal and positive",
        &ratio.x, &ratio.y, &ratio.z},
       {'s',
        "row, column, slice to which the centre moves; to scale in place, repeat the numbers of "
        "-c. With the default centre, this shifts the mesh",
        &shift.x, &shift.y, &shift.z}});
  printf(" max_nbr=%d\n shiftX=%f\n shiftY=%f\n shiftZ=%f\n", max_nbr, shift.x, shift.y, shift.z);
  printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n", ratio.x, ratio.y, ratio.z);
  printf(" centerX=%f\n centerY=%f\n centerZ=%f\n", center.x, center.y, center.z);

  puts(argv[1]);
  MeshVertices mesh = readMeshVertices(argv[1], max_nbr);
  printf("%d\n", mesh.count());
  // `shift` is the new place of the centre, not an extra offset. With centre 100 and ratio 2, row
  // 110 becomes 120 if the shift is 100, but 20 if it is left at 0.
  for (Fvector3d &p : mesh.positions)
    p = {shift.x + (p.x - center.x) * ratio.x, shift.y + (p.y - center.y) * ratio.y,
         shift.z + (p.z - center.z) * ratio.z};
  puts(argv[2]);
  checkPositions(argv[2], mesh.positions);
  writeMeshVertices(argv[2], mesh);
  return 0;
}
