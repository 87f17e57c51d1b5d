// Collects one slice from each of several fields.
#include "fields/field_stack.h"
#include "lib/program/option_lines.h"

// Builds a field with one slice per frame by seeking to the selected slice of each stored field,
// so the other slices are never loaded.
int main(int argc, char **argv) {
  int slices = 124, side = 256, selected = 62;
  readOptionLines(
      argc, argv, 2,
      "<file with several fields> <output-field>" + stackOrigin +
          "\n\tThe result also has a zero-filled slice at the start and one at the end.",
      {{'Z', "number of slices in each field", &slices, 1},
       {'X', "width and height of the slices, in voxels", &side, 1},
       {'z', "index of the slice that is extracted, from 0", &selected, 0}});
  // The option table only sets the lower limit of -z. The upper one depends on -Z, so it can be
  // tested only after all options are read.
  if (selected >= slices)
    fail("option -z: a field with %d slices has no slice %d (the first one is 0)", slices,
         selected);
  printf("z_size=%d\nimage_size=%d\nzIdx=%d\n", slices, side, selected);

  InputFile stack(argv[1]);
  const std::vector<long long> fields = fieldsInStack(stack, side, slices);
  const int frames = fields.size();
  printf("NumOfT=%d\n", frames);
  // Frame t goes to slice t + 1: with 5 frames there are 7 slices, and slices 0 and 6 stay zero.
  Volume<Fvector3d> series(side, side, frames + 2);
  const size_t sliceVectors = size_t(side) * side;
  for (int t = 0; t < frames; t++) {
    // With the defaults, this skips 62 x 65536 vectors from the start of the field.
    stack.seek(fields[t] + selected * sliceVectors * sizeof(Fvector3d));
    stack.readAll(series[t + 1][0], sliceVectors);
  }
  WriteImg(argv[2], series);
  return 0;
}
