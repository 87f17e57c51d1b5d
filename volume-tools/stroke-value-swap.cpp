// Replaces one voxel value, such as that of a drawn line, with another.
#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

int main(int argc, char **argv) {
  float zoom = 1;
  int x_size = 256, y_size = 256, oldValue = -1, newValue = 0;
  readOptionLines(
      argc, argv, 2, "<input> <output>",
      {{'x', "number of rows in each slice", &x_size},
       {'y', "number of columns in each slice", &y_size},
       {'o', "value to replace; if no voxel has this value, nothing is written", &oldValue},
       {'c', "new value", &newValue},
       Option('s', &zoom)});
  const char *input = argv[1], *output = argv[2];
  printf(" zoom=%f\n x-size=%d\n y-size=%d\n ValueOrig=%d\n ValueCurrent=%d\n\n", zoom, x_size,
         y_size, oldValue, newValue);

  puts(input);
  auto volume = ReadImg<unsigned char>(input, x_size, y_size);
  printf("z_size=%d\n", volume.slices());
  // The voxels are compared with the int as it was given. A value outside 0 to 255, such as the
  // default -1, therefore matches no voxel, and the program ends before it writes the output.
  if (!std::count(volume.begin(), volume.end(), oldValue)) {
    puts("No operation on file!");
    return 0;
  }
  warnIfWrapped<unsigned char>('c', newValue);
  // The old value was found in the volume, so its cast loses nothing. The new value keeps only its
  // low eight bits: 256 becomes 0. Both casts also give std::replace the single value type it
  // requires.
  std::replace(volume.begin(), volume.end(), (unsigned char)oldValue, (unsigned char)newValue);
  puts("Write file!");
  WriteImg(output, volume);
}
