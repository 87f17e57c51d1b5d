#include "lib/field/field_files.h"
#include "lib/field/jacobian.h"
#include "lib/program/command_line.h"
#include "lib/volume/voxel_value.h"

namespace {

const char usage[] =
    R"(USAGE: warp-volume-change <VectorField_subj2Mdl> <output Jocobians img>
	 -h                   : there is head information in vector field 
	 -v <int>             : xy_size (i.e. 256 ) in XY plane 
	 Jacobian is encoed as (Jacobian-1)*40 + 128, as saved by unsigned char with range from 0 to 255
)";

}  // namespace

int main(int argc, char **argv) {
  int side = 256;
  bool header = false;
  readCommandLine(argc, argv, 2, usage, {switchWithValue('h', &header), {'v', &side}});

  const auto field = ReadField(argv[1], side, slicesByLength, header);
  printf("given: image_size=%d z_size=%d\n", side, field.slices());
  if (header) printSizeWords(argv[1]);

  Volume<float> changes(side, side, field.slices());
  for (int z = 0; z < field.slices() - 1; z++) printf("z=%d\n", z);
  Jacobians(
      field, [](int, int, int) { return true; },
      [&](int k, int i, int j, float change) { changes[k][i][j] = change; });

  Volume<unsigned char> map(side, side, field.slices());
  for (size_t i = 0; i < map.size(); i++)
    map.data()[i] = limitToVoxel<unsigned char>(128 + (changes.data()[i] - 1) * 40);
  WriteImg(argv[2], map);
  return 0;
}
