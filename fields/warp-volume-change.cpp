// Maps where a deformation field expands and shrinks the volume.
#include "lib/field/field_files.h"
#include "lib/field/jacobian.h"
#include "lib/program/option_lines.h"
#include "lib/volume/voxel_value.h"

// Turns the local volume change of a field into an 8-bit map. Jacobians passes the change at each
// accepted voxel to a callback that stores it in `changes`, and a second loop converts these
// numbers to grey values. Voxels that get no change keep 0 and so end up as 88.
int main(int argc, char **argv) {
  int side = 256;
  bool header = false;
  readOptionLines(
      argc, argv, 2,
      "<VectorField_subj2Mdl> <output img>\n\tIf a voxel becomes v times as large, its value is "
      "128 + 40 (v - 1), rounded down. With the field of a registration, values above 128 mark "
      "regions that are larger in the subject than in the model.\n\tThe last row, column and slice "
      "are 88, and so are voxels without an inverse and those next to them.",
      {{switchWithValue('h', &header), startsWithSize},
       {'v', "width and height of the slices, in voxels", &side}});

  const auto field = ReadField(argv[1], side, slicesByLength, header);
  printf("given: image_size=%d z_size=%d\n", side, field.slices());
  if (header) printSizeWords(argv[1]);

  Volume<float> changes(side, side, field.slices());
  for (int z = 0; z < field.slices() - 1; z++) printf("z=%d\n", z);
  const auto valid = [&](int k, int i, int j) { return !lacksInverse(field[k][i][j]); };
  Jacobians(
      field,
      [&](int k, int i, int j) {
        // The change at a voxel also depends on the next voxel along each axis, so a single one
        // without an inverse rules it out.
        return valid(k, i, j) && valid(k + 1, i, j) && valid(k, i + 1, j) && valid(k, i, j + 1);
      },
      [&](int k, int i, int j, float change) { changes[k][i][j] = change; });

  Volume<unsigned char> map(side, side, field.slices());
  // No change (1) gives 128, doubling (2) gives 168, and 0 gives 128 - 40 = 88. Changes above
  // about 4.2 would exceed 255, hence the limit.
  for (size_t i = 0; i < map.size(); i++)
    map.data()[i] = limitToVoxel<unsigned char>(128 + (changes.data()[i] - 1) * 40);
  WriteImg(argv[2], map);
  return 0;
}
