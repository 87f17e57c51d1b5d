// Moves single voxels from the points in one list to the points in another.
#include "fields/landmarks.h"
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  int side = 256;
  std::string CDfileName;
  readOptionLines(
      argc, argv, 4,
      "<point list> <point list of the new positions> <Img to be deformed> <resulted Img>" +
          pointListFormat +
          "\n\tThe result only contains the moved voxels; all others are 0.\n\tUse positions "
          "without fractions: old ones are rounded down, new ones to the nearest voxel.",
      {{'v', "width and height of the slices, in voxels", &side},
       {'f', "also write the points' displacements to this file, a bare field file", &CDfileName}});
  printf("image_size=%d\nOutputDeformationField=%d  CDfileName=%s\n\nfile name=%s\n", side,
         !CDfileName.empty(), CDfileName.c_str(), argv[1]);

  std::vector<Fvector3d> points;
  if (!readPoints(argv[1], points)) fail("%s: the points cannot be read", argv[1]);
  // The loop below uses the same index for both lists, so each point needs a target at the same
  // place in this list.
  const std::vector<Fvector3d> deformed = readTargets(argv[2], points, argv[1]);
  puts("deformation opened!");
  const auto image = ReadImg<unsigned char>(argv[3], side, side);
  puts("\n\n^^^^  Original object image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, image.slices());

  Volume<unsigned char> moved(side, side, image.slices());
  // Without -f the field has no slices. Its size of 0 then serves as the test for whether
  // displacements are wanted.
  Volume<Fvector3d> field(side, side, CDfileName.empty() ? 0 : image.slices());
  int dropped = 0;
  for (size_t n = 0; n < points.size(); n++) {
    const Fvector3d &p = points[n], &q = deformed[n];
    // Counts a point once, even if both its ends are outside.
    dropped += !truncatedVoxel(image, p) || !nearestVoxel(image, q);
    const int row = truncatedIndex(p.x, side), column = truncatedIndex(p.y, side),
              slice = truncatedIndex(p.z, image.slices());
    printPointAtOrigin(n, p, {row, column, slice});
    // A negative index stands for a position outside the volume. Without a voxel to start from,
    // there is nothing to copy and no place for a displacement.
    if (row < 0 || column < 0 || slice < 0) continue;
    const int toRow = nearestIndex(q.x, side), toColumn = nearestIndex(q.y, side),
              toSlice = nearestIndex(q.z, image.slices());
    // Reads from the input and writes to a separate volume, so a voxel that is both a start and a
    // target still passes on its original value. If several points end in the same voxel, the last
    // in the list wins.
    if (toRow >= 0 && toColumn >= 0 && toSlice >= 0)
      moved[toSlice][toRow][toColumn] = image[slice][row][column];
    // Measured from the voxel that holds the vector, not from the exact point: a move from row
    // 10.6 to row 12 is stored in row 10 as 2, not 1.4.
    if (field.size()) field[slice][row][column] = {q.x - row, q.y - column, q.z - slice};
  }

  if (dropped)
    warn("%s: %d of %d points start or end outside the volume and are dropped", argv[1], dropped,
         int(points.size()));
  if (field.size()) WriteImg(CDfileName, field);
  puts("write deformed image ...\n");
  WriteImg(argv[4], moved);
  return 0;
}
