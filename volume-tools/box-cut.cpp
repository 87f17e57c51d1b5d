// Cuts a box out of a volume, at a given corner or around its content. Compiled for four voxel
// types.
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

// Returns the first index of a box of this size that is centred on the range from min to max, but
// at least 0. If the range is longer than the box, returns min.
int cornerAround(int min, int max, int size, char axis) {
  // Both ends belong to the range, hence the 1: from 100 to 149 there are 50 voxels.
  const int extent = max - min + 1;
  if (extent > size) {
    printf("the size of cropped image on %c is too short!\n", axis);
    return min;
  }
  // Half of the spare voxels go in front. For the range 100 to 149 and size 80, the box begins at
  // 100 - 15 = 85. If the spare number is odd, the extra voxel lies behind the content. A range
  // that begins at 5 would give -10, which becomes 0.
  return std::max(0, min - (size - extent) / 2);
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256, threshold = 0;
  Ivector3d size = {256, 256, 124}, corner = {0, 0, 0};
  bool automatic = false;
  // Option -a stores its threshold and also sets `automatic`. The threshold alone could not show
  // that the option was used, because 0 is both its default and a valid choice.
  readOptionLines(
      argc, argv, 2, "<input> <output>" + expectedVoxels<VOXEL>(),
      {{'d', "number of rows and columns in each slice of the input", &rows, &columns},
       {'D', "number of rows, columns and slices of the box; voxels outside the input become 0",
        &size.x, &size.y, &size.z},
       {'c', "first row, column and slice of the box, counted from 0", &corner.x, &corner.y,
        &corner.z},
       {followedBy({'a', &threshold}, [&] { automatic = true; }),
        "centre the box on the voxels above this value, instead of -c; the box never starts "
        "outside the input. To cut the same box out of other volumes, give the printed corner to "
        "-c",
        {"<int>", ""}}});
  requirePositive('D', size.x, size.y, size.z);
  const char *input = argv[1], *output = argv[2];
  printf("thresold=%d\n", threshold);

  const auto volume = ReadImg<VOXEL>(input, rows, columns);
  printf("%s:\n", input);
  printf("Input image size:  (%d,%d,%d)\n", rows, columns, volume.slices());
  printf("Output image size: (%d,%d,%d)\n", size.x, size.y, size.z);

  if (automatic) {
    // Minimum and maximum are passed in crossed, with the minimum above the maximum. If they come
    // back unchanged, the extent is -19999999, and for size 256 cornerAround computes 10000000 -
    // 10000127 = -127, which it raises to 0.
    const auto [min, max] = contentExtent(volume, threshold, 10000000, -10000000);
    if (min.x > max.x)
      warn("%s: no voxel is above %d, so the box is cut at the first voxel", input, threshold);
    // The same condition as in cornerAround, since a difference of at least the size means that
    // the range has more voxels than the box.
    if (max.x - min.x >= size.x || max.y - min.y >= size.y || max.z - min.z >= size.z)
      warn("%s: the voxels above %d do not fit into the box, so some are cut off", input,
           threshold);
    printf("min=(%d,%d,%d)  max=(%d,%d,%d)\n", min.x, min.y, min.z, max.x, max.y, max.z);
    // This replaces a corner given with -c.
    corner = {cornerAround(min.x, max.x, size.x, 'x'), cornerAround(min.y, max.y, size.y, 'y'),
              cornerAround(min.z, max.z, size.z, 'z')};
  }
  printf("upper corner:      (%d,%d,%d)\n", corner.x, corner.y, corner.z);

  // The box misses the volume if it begins behind the last voxel or ends before the first. With
  // size 256, corner -256 covers -256 to -1 and misses it, while -255 still reaches index 0. The
  // output is written in either case.
  if (corner.x >= rows || corner.y >= columns || corner.z >= volume.slices() ||
      corner.x <= -size.x || corner.y <= -size.y || corner.z <= -size.z)
    warn("option -c: the box is outside the volume, so the output contains only zeros");
  printf("  Output image: %s\n", output);
  WriteImg(output, cutBox(volume, corner, size.x, size.y, size.z));
}
