// Draws a grid deformed by a field.
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"

namespace {

constexpr int side = 256, slices = 124;

// Draws walls of constant row and constant column at their displaced positions, so that every slice
// shows a grid. Around each crossing, the walls are sampled at n points on each side.
Volume<unsigned char> CarveDeformationFieldIntoVolume(const Volume<Fvector3d> &field, int n,
                                                      int lineDistance) {
  const float interval = float(lineDistance) / (2 * n + 1);
  printf("interval=%f SampleNum=%d\n", interval, n);
  Volume<unsigned char> grid(side, side, slices);
  // Not reset for each point: where the field has no value, the previous displacement is used.
  Fvector3d displacement = {};
  const auto draw = [&](float row, float column, float slice) {
    InterpolatedDisplacement(displacement, field, row, column, slice);
    const int i = truncatedIndex(double(displacement.x) + row + 0.5, side - 1);
    const int j = truncatedIndex(double(displacement.y) + column + 0.5, side - 1);
    const int k = truncatedIndex(double(displacement.z) + slice + 0.5, slices - 1);
    if (i >= 0 && j >= 0 && k >= 0) grid[k][i][j] = 255;
  };
  for (int z = 0; z < slices; z += lineDistance) {
    printf("z=%d\n", z);
    for (int x = 0; x < side; x += lineDistance)
      for (int y = 0; y < side; y += lineDistance)
        for (int i = -n; i <= n; i++)
          for (int j = -n; j <= n; j++) {
            const int reach = j == 0 ? n : 0;  // only points on a wall are drawn
            for (int k = -reach; k <= reach; k++)
              draw(x + j * interval, y + k * interval, z + i * interval);
          }
  }
  return grid;
}

}  // namespace

int main(int argc, char **argv) {
  bool header = false;
  int n = 10, lineDistance = 10;
  readOptionLines(
      argc, argv, 2,
      "<VectorField_subj2Mdl> <output DeformedGrid img, 256 x 256 x 124>\n\tWith the field of a "
      "registration, the result is the model's grid in the subject's space." +
          slicesOf256 +
          " The result always has 124 slices: further slices of the field are ignored, and if it "
          "has fewer, the rest of the grid is not deformed.",
      {{switchWithValue('h', &header), startsWithSize},
       {'s',
        "number of points drawn on each side of a crossing, up to half-way to the next one; give "
        "at least half of -d, or the lines have gaps",
        &n, 0},
       {'d', "distance between the grid lines, in voxels", &lineDistance, 1}});
  if (n > 1000) fail("option -s: %d points are too many; the limit is 1000", n);
  printf("LineDistance=%d\n", lineDistance);
  if (header) printSizeWords(argv[1]);
  const long long length = InputFile(argv[1]).length(), slice = sizeof(Fvector3d) * side * side;
  if (length < slice || (length < slice * slices && length % slice > sequenceFieldHeader))
    fail("%s: the field's slices do not have %d x %d vectors", argv[1], side, side);
  const auto field = ReadField(argv[1], side, slices, header);
  if (length < slice * slices && length % slice == 0)
    warn(
        "%s: read as %lld slices of %d x %d vectors. If its slices have another size, resample it "
        "with warp-regrid first",
        argv[1], length / slice, side, side);
  WriteImg(argv[2], CarveDeformationFieldIntoVolume(field, n, lineDistance));
  return 0;
}
