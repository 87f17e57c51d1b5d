// Computes the mean of consecutive byte volumes in one file.
#include <algorithm>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

int main(int argc, char **argv) {
  float scale = 3;
  int slices = 57, rows = 256, columns = 256;
  readOptionLines(argc, argv, 2,
                  "<file with all volumes> <mean>\n\tVolumes must have one byte per voxel. "
                  "Fractions are cut off.",
                  {{'s',
                    "factor by which the mean is multiplied, 1 for the plain mean; results above "
                    "255 wrap around",
                    &scale},
                   {'z', "number of slices in each volume", &slices, 1},
                   {'x', "number of rows in each slice", &rows},
                   {'y', "number of columns in each slice", &columns},
                   ignoredOption('Z', false)},
                  UnknownOption::showsUsage);
  const char *input = argv[1], *output = argv[2];
  printf("Scale=%f\n", scale);

  InputFile stack(input);
  refuseImageFile(stack);
  const int volumes = volumeCount(input, sliceCount(stack, rows, columns, 1), slices);
  // Serves as the read buffer for each volume in turn and receives the result at the end, after
  // the last volume has been added to the sums.
  Volume<unsigned char> mean(rows, columns, slices);
  std::vector<float> sum(mean.size());
  for (int n = 0; n < volumes; n++) {
    stack.readAll(mean.data(), mean.size());
    if (n == 0) warnIfVoxelsAreWider(input, mean);
    // The factor is applied while adding, and the division by the number of volumes follows after
    // the loop. With factor 3, voxels 10 and 20 of two volumes add up to 90 and give 45.
    for (size_t i = 0; i < sum.size(); i++) sum[i] += mean.data()[i] * scale;
  }
  // The limit is 256, not 255, because fractions are cut off: 255.9 still becomes 255, but 300
  // wraps around to 44.
  if (*std::max_element(sum.begin(), sum.end()) / volumes >= 256)
    warn("%s: results above 255 wrap around; use -s 1", input);
  for (size_t i = 0; i < sum.size(); i++)
    mean.data()[i] = truncateToVoxel<unsigned char>(sum[i] / volumes);
  WriteImg(output, mean);
}
