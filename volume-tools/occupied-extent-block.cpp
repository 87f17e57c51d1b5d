// Marks the smallest box that contains all voxels above a threshold, or a given box.
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

void printExtent(const char *title, const Extent &box) {
  printf("%smin=(%d,%d,%d)  max=(%d,%d,%d)\n", title, box.min.x, box.min.y, box.min.z, box.max.x,
         box.max.y, box.max.z);
}

int main(int argc, char **argv) {
  int side = 256, threshold = 0;
  Extent box;
  bool given = false;
  // The options write straight into the variables above, so their initial values are the defaults.
  readOptionLines(
      argc, argv, 2, "<input> <mask>\n\tThe mask is 255 inside the box and 0 outside.",
      {{'v', "width and height of the slices, in voxels", &side},
       {'t', "the content is all voxels above this value", &threshold},
       {followedBy({'I', &box.min.x, &box.min.y, &box.min.z, &box.max.x, &box.max.y, &box.max.z},
                   [&] {
                     // Runs after the six numbers have been stored, so the printed box is the one
                     // from the command line. The flag later keeps the measured box from replacing
                     // it.
                     given = true;
                     printExtent("input: ", box);
                   }),
        "mark this box instead: first row, column and slice, then last row, column and slice, "
        "counted from 0",
        {"<int,int,int,int,int,int>", ""}}});
  const char *input = argv[1], *output = argv[2];
  printf("image_size=%d\nthresold=%d\n", side, threshold);

  // Needed even if the box is given, because the mask takes its number of slices from this volume.
  const auto volume = ReadImg<unsigned char>(input, side, side);
  printf("%s:\n   image size: image_size=%d  z_size=%d\n", input, side, volume.slices());
  if (!given) {
    box = contentExtent(volume, threshold, 10000000, -10000000);
    printExtent("", box);
  }

  Volume<unsigned char> mask(side, side, volume.slices());
  // Both corners belong to the box, and it is cut to the volume: a last slice of 99 in a volume of
  // 60 slices ends at 59. If a minimum exceeds its maximum, nothing is marked.
  for (int k = std::max(0, box.min.z); k <= std::min(box.max.z, mask.slices() - 1); k++)
    for (int i = std::max(0, box.min.x); i <= std::min(box.max.x, side - 1); i++)
      for (int j = std::max(0, box.min.y); j <= std::min(box.max.y, side - 1); j++)
        mask[k][i][j] = 255;
  // True when no voxel was marked. The mask is still written after the warning.
  if (std::count(mask.begin(), mask.end(), 0) == long(mask.size()))
    warn("%s: the mask is empty; check -t or -I", output);
  printf("  Output image: %s\n", output);
  WriteImg(output, mask);
}
