// Sets the displacements outside a mask to zero.
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"

namespace {

// If the mask has fewer slices than the field, the remaining slices are outside.
void MaskoutDeformationField(Volume<Fvector3d> &field, const Volume<unsigned char> &mask,
                             int threshold) {
  // Both volumes have the same slice side, so index i is the same voxel in each. The size test
  // must come first, because it keeps the mask from being read past its end. With side 256 and a
  // mask of 120 slices, all vectors from index 7864320 on become 0.
  for (size_t i = 0; i < field.size(); i++)
    if (i >= mask.size() || mask.data()[i] < threshold) field.data()[i] = {};
}

}  // namespace

int main(int argc, char **argv) {
  // With a threshold of 0, no mask value is too low, so only slices beyond the end of the mask are
  // cleared.
  int side = 256, threshold = 0;
  readOptionLines(argc, argv, 3, "<VectorField> <mask img> <output VectorField>",
                  {{'s', "width and height of the slices, in voxels", &side},
                   {'t',
                    "keep the vectors where the mask has at least this value, and set all others "
                    "to 0; always give 1 or more",
                    &threshold}});
  printf(" image_size=%d\n threshold=%d\n", side, threshold);
  auto field = ReadField(argv[1], side);
  printf("dfm_z_size=%d ", field.slices());
  const auto mask = ReadImg<unsigned char>(argv[2], side, side);
  printf("img_z_size=%d\n", mask.slices());
  // Different slice counts are reported before the masking, which copes with a shorter mask and
  // ignores surplus mask slices.
  warnIfSlicesDiffer(argv[2], mask.slices(), field.slices());
  MaskoutDeformationField(field, mask, threshold);
  printf("\n\n output deformation:%s\n", argv[3]);
  WriteImg(argv[3], field);
  return 0;
}
