#include "lib/field/field_files.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] =
    R"(USAGE: warp-header-prepend <Input VectorField> < Output VectorField with sizes>
	 -X <int>     : image_size; default: 256  
)";

}  // namespace

int main(int argc, char **argv) {
  int side = 256;
  readCommandLine(argc, argv, 2, usage, {{'X', &side, 1}});
  printf("image_size=%d\n", side);
  puts("\n\nSave 3D deformation field as 4D deformation ...");
  WriteDeformationField(argv[2], ReadFieldOfEitherForm(argv[1], side));
  return 0;
}
