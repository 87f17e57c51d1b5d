// Writes the marked voxels of a volume as tag points.
#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/tag_points.h"

// Walks through the volume and writes one line of text for each voxel whose value exceeds the
// threshold. The voxels are bytes, so a negative threshold selects all of them and one of 255 or
// more selects none.
int main(int argc, char **argv) {
  TagGrid grid;
  int threshold = 0, ColorV = 2;
  readOptionLines(argc, argv, 2, std::string("<raw_landmark_file> <output_tag_file>") + tagAxes,
                  joined({grid.options(),
                          {{'t', "write the voxels above this value", &threshold},
                           {'C', "colour number that is stored with each point", &ColorV}}}));
  grid.check();
  printf(" threshold=%d\nColorV=%d\nimage_size=%d\n", threshold, ColorV, grid.image_size);
  const auto landmarks = ReadImg<unsigned char>(argv[1], grid.image_size, grid.image_size);
  printf("slice number = %d\n", landmarks.slices());
  if (std::all_of(landmarks.begin(), landmarks.end(),
                  [=](int voxel) { return voxel <= threshold; }))
    warn("%s: no voxel is above %d, so there are no points", argv[1], threshold);

  OutputFile tags(argv[2]);
  // The header ends at "Points =" without a line break, so each point begins with its own, and the
  // semicolon that ends the list does too.
  tags.print("%s", tagHeader);
  // With the default voxel size, row 2, column 4, slice 3 becomes x=3.75, y=-1.875, z=4.5. The
  // minus sign applies to the integer row, so row 0 gives 0 and not -0.
  for (int i = 0; i < landmarks.rows(); i++)
    for (int j = 0; j < landmarks.columns(); j++)
      for (int k = 0; k < landmarks.slices(); k++)
        if (landmarks[k][i][j] > threshold)
          tags.print("\n%f %f %f 1 %d 1", grid.ratioX * j, grid.ratioY * -i, grid.ratioZ * k,
                     ColorV);
  tags.print("\n;\n");
  tags.close();
  puts("transformation finished!");
  return 0;
}
