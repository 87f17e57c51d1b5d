// Resamples a deformation field to another grid.
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/voxel_value.h"

int main(int argc, char **argv) {
  int oldSide = 256, side = 256;
  readOptionLines(argc, argv, 2,
                  "<input VectorField> <output VectorField>\n\tDisplacements are converted to the "
                  "new voxel size.",
                  {{'v', "width and height of the slices of the input, in voxels", &oldSide},
                   {'o',
                    "width and height of the slices of the output, in voxels; the number of slices "
                    "changes in proportion, rounded down",
                    &side, 1}});
  printf("Orig_image_size=%d, Output_image_size=%d\n", oldSide, side);
  auto old = ReadField(argv[1], oldSide);
  printf("given: Orig_image_size=%d Orig_z_size=%d\n", oldSide, old.slices());

  const float ratio = float(oldSide) / side;
  const int slices = limitToVoxel<int>(old.slices() * double(side) / oldSide);
  printf("output: Output_image_size=%d Output_z_size=%d\n", side, slices);
  if (slices == 0)
    fail("option -o: too small; the %d slices of the field would be reduced to none", old.slices());
  // If the mark of a voxel without an inverse is interpolated with its neighbours, the result can
  // look like a displacement. A much larger mark stays recognisable, even with a tiny weight.
  for (Fvector3d &v : old)
    if (lacksInverse(v)) v = {1e30f, 1e30f, 1e30f};
  Volume<Fvector3d> field(side, side, slices);
  carryField(old, ratio, 1 / ratio, field);
  for (Fvector3d &v : field)
    if (v.x > noInverse.x) v = noInverse;
  puts("done");
  WriteImg(argv[2], field);
  return 0;
}
