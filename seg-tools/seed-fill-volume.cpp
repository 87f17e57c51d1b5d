// Removes small connected bright regions from a volume.
#include "lib/program/option_lines.h"
#include "lib/volume/flood.h"
#include "lib/volume/volume_files.h"

// Scans the volume and starts a flood at each voxel, clearing small regions as it goes rather than
// in a second pass. Slices are the innermost loop, so regions are reported by the row, then
// column, then slice at which the scan meets them.
int main(int argc, char **argv) {
  int nbrSize = 1, Z_nbrSize = 1, threshold = 128, minimum = 300, image_size = 256;
  readOptionLines(
      argc, argv, 2, "<src_file> <out_file>\n\tRemoved regions become 0.",
      {{'n', "voxels up to this many rows and columns apart belong to the same region", &nbrSize,
        0},
       {'z', "voxels up to this many slices apart belong to the same region", &Z_nbrSize, 0},
       {'g', "only voxels above this intensity belong to regions", &threshold},
       {'t', "remove regions with fewer than this many voxels", &minimum},
       {'X', "width and height of the slices, in voxels", &image_size},
       ignoredOption('s', true)});
  printf(" nbrSize=%d\n Greythreshold=%d\n RegionPointNum=%d\n \n", nbrSize, threshold, minimum);
  printf("Z_nbrSize=%d\nimage_size=%d\nnbrSize=%d\n", Z_nbrSize, image_size, nbrSize);

  auto volume = ReadImg<unsigned char>(argv[1], image_size, image_size);
  // The test refers to the volume itself, not to a copy. With a threshold of 0 or more, it is
  // therefore false for voxels that have already been cleared.
  Flood flood({0, 0, 0}, {image_size - 1, image_size - 1, volume.slices() - 1},
              {nbrSize, nbrSize, Z_nbrSize, false},
              [&](int k, int i, int j) { return volume[k][i][j] > threshold; });
  const int brightest = *std::max_element(volume.begin(), volume.end());
  // A volume that contains only zeros gets no warning.
  if (brightest > 0 && brightest <= threshold)
    warn("%s: no voxel is above %d, so nothing is removed; see option -g", argv[1], threshold);
  for (int i = 0; i < image_size; i++)
    for (int j = 0; j < image_size; j++)
      for (int k = 0; k < volume.slices(); k++) {
        const long long size = flood.from(k, i, j);
        if (size == 0) continue;
        printf("(%d,%d,%d) = %d\n", i, j, k, volume[k][i][j]);
        // With a minimum of 300, a region of 299 voxels is cleared, one of 300 is kept without
        // printing its size, and one of 301 is kept and printed.
        if (size > minimum) printf("PointNum=%lld\n", size);
        if (size < minimum)
          flood.visit([&](int slice, int row, int column) { volume[slice][row][column] = 0; });
      }
  WriteImg(argv[2], volume);
}
