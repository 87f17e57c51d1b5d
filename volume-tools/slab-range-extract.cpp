// Extracts a range of slices. Slices outside the volume are filled with zeros.
#include <climits>

#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  int start = 0, end = 0, image_size = 256;
  readOptionLines(argc, argv, 2, "<input> <output>",
                  {{'c',
                    "first and last slice to keep, counted from 0; the last one must be above 0, "
                    "or the result is all zeros. Slices outside the volume are zeros, too",
                    &start, &end},
                   {'v', "width and height of the slices, in voxels", &image_size}});
  // Both ends are included, so 3,5 gives 3 slices. The sum is done in 64 bits because two distant
  // int values, such as -2000000000 and 2000000000, would overflow before the check below could
  // reject them.
  const long long slices = (long long)end - start + 1;
  if (slices < 1 || slices > INT_MAX) fail("option -c: %d,%d is not a range of slices", start, end);
  const char *input = argv[1], *output = argv[2];
  printf(" start=%d\n end=%d\n image_size=%d\n", start, end, image_size);

  const auto volume = ReadImg<unsigned char>(input, image_size, image_size);
  printf("z_size_Output=%lld\n", slices);
  // If the last slice is 0, all slices are zero-filled, even slice 0.
  if (end <= 0) puts("Notice: end slice is 0!");
  // Starting the box just behind the last slice keeps it from overlapping the volume. The number
  // of output slices still follows from the options: 0,0 writes one slice of zeros. A range that
  // lies entirely before slice 0 also takes this path.
  const int first = end <= 0 ? volume.slices() : start;

  if (first >= volume.slices())
    warn("option -c: no slice is copied, so the output contains only zeros");
  puts("Write file!");
  WriteImg(output, cutBox(volume, {0, 0, first}, image_size, image_size, int(slices)));
}
