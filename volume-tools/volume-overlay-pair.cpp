// Computes the mean of two volumes.
#include "volume-tools/volume_pair.h"

// Averages two volumes voxel by voxel. The sum is an int, so 255 and 254 give 254 without
// wrapping.
int main(int argc, char **argv) {
  VolumePair pair;
  readOptionLines(argc, argv, 3, "<input1> <input2> <mean>\n\tVoxels must be bytes.",
                  pair.options());
  pair.printSettings();
  puts("");
  pair.read(argv[1], argv[2]);
  pair.writeCombined(argv[3], [](int a, int b) { return (a + b) / 2; });
}
