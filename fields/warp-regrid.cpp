#include "lib/field/field_files.h"
#include "lib/program/command_line.h"
#include "lib/volume/voxel_value.h"

namespace {

const char usage[] = R"(USAGE: warp-regrid <input VectorField> <output VectorField>
	 -v <int>             : xy_size in input vector field, default : 256  
	 -o <int>             : xy_size for output vector field, default : 256 
)";

}  // namespace

int main(int argc, char **argv) {
  int oldSide = 256, side = 256;
  readCommandLine(argc, argv, 2, usage, {{'v', &oldSide, 1}, {'o', &side, 1}});
  printf("Orig_image_size=%d, Output_image_size=%d\n", oldSide, side);
  const auto old = ReadField(argv[1], oldSide);
  printf("given: Orig_image_size=%d Orig_z_size=%d\n", oldSide, old.slices());

  const float ratio = float(oldSide) / side;
  const int slices = limitToVoxel<int>(old.slices() * (float(side) / oldSide));
  printf("output: Output_image_size=%d Output_z_size=%d\n", side, slices);
  if (slices == 0) fail("option -o: nothing is left of %d slices", old.slices());
  Volume<Fvector3d> field(side, side, slices);
  carryField(old, ratio, 1 / ratio, field);
  puts("done");
  WriteImg(argv[2], field);
  return 0;
}
