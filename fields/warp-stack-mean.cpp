#include "fields/field_stack.h"
#include "lib/program/command_line.h"

namespace {

const char usage[] = R"(USAGE: warp-stack-mean <VectorField_stack, No head> <output-average-field>
	 -Z <int>             : z_slices (i.e. 124) 
	 -X <int>             : image_size (for x and y, i.e. 256) 
)";

// A size whose option prints a line when it is read.
Option sizeOption(char letter, int *size, const char *line) {
  const Option number(letter, size, 1);
  return {letter, [=](const char *value) {
            number.apply(value);
            puts(line);
          }};
}

}  // namespace

int main(int argc, char **argv) {
  int slices = 124, side = 256;
  readCommandLine(argc, argv, 2, usage,
                  {sizeOption('Z', &slices, "pass1"), sizeOption('X', &side, "pass2")});
  printf("z_size=%d\nimage_size=%d\n", slices, side);

  InputFile stack(argv[1]);
  const int fields = fieldsInStack(stack, side, slices);
  printf("NumOfSamples=%d\n", fields);
  Volume<Fvector3d> field(side, side, slices), mean(side, side, slices);
  for (int n = 0; n < fields; n++) {
    stack.readAll(field.data(), field.size());
    for (size_t i = 0; i < mean.size(); i++)
      mean.data()[i] = mean.data()[i] + field.data()[i] / fields;
  }
  WriteImg(argv[2], mean);
  return 0;
}
