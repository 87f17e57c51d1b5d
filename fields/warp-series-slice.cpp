#include "fields/field_stack.h"
#include "lib/program/option_lines.h"

int main(int argc, char **argv) {
  int slices = 124, side = 256, selected = 62;
  readOptionLines(argc, argv, 2,
                  "<fields, one behind the other> <output-field>\n"
                  "\tThe result has an empty slice in front and one behind.",
                  {{'Z', "slices of each field", &slices, 1},
                   {'X', "side of the slices, in voxels", &side, 1},
                   {'z', "the slice to take, counted from 0", &selected, 0}});
  if (selected >= slices)
    fail("option -z: a field of %d slices has none with the index %d", slices, selected);
  printf("z_size=%d\nimage_size=%d\nzIdx=%d\n", slices, side, selected);

  InputFile stack(argv[1]);
  const std::vector<long long> fields = fieldsInStack(stack, side, slices);
  const int frames = fields.size();
  printf("NumOfT=%d\n", frames);
  // An empty slice in front and behind.
  Volume<Fvector3d> series(side, side, frames + 2);
  const size_t sliceVectors = size_t(side) * side;
  for (int t = 0; t < frames; t++) {
    stack.seek(fields[t] + selected * sliceVectors * sizeof(Fvector3d));
    stack.readAll(series[t + 1][0], sliceVectors);
  }
  WriteImg(argv[2], series);
  return 0;
}
