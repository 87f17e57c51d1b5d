// Computes the mean of several fields that follow one another in a file.
#include "fields/field_stack.h"
#include "lib/program/option_lines.h"

// Averages the fields of a stack voxel by voxel, reading one after another into the same buffer,
// so that memory use does not grow with their number.
int main(int argc, char **argv) {
  int slices = 124, side = 256;
  readOptionLines(argc, argv, 2, "<file with several fields> <output-average-field>" + stackOrigin,
                  {{followedBy({'Z', &slices, 1}, [] { puts("pass1"); }),
                    "number of slices in each field", textOf(&slices)},
                   {followedBy({'X', &side, 1}, [] { puts("pass2"); }),
                    "width and height of the slices, in voxels", textOf(&side)}});
  printf("z_size=%d\nimage_size=%d\n", slices, side);

  InputFile stack(argv[1]);
  const std::vector<long long> fields = fieldsInStack(stack, side, slices);
  const int count = fields.size();
  printf("NumOfSamples=%d\n", count);
  Volume<Fvector3d> field(side, side, slices), mean(side, side, slices);
  for (const long long start : fields) {
    stack.seek(start);
    stack.readAll(field.data(), field.size());
    // Each field is divided by the count before it is added, so no division follows the loop: for
    // 4 fields with x = 8, the mean grows by 2 each time and ends at 8.
    for (size_t i = 0; i < mean.size(); i++)
      mean.data()[i] = mean.data()[i] + field.data()[i] / count;
  }
  WriteImg(argv[2], mean);
  return 0;
}
