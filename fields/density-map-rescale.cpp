// Multiplies a density map by a factor.
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

// Scales a byte volume in memory: the options are checked first, then the map is read, summed,
// multiplied voxel by voxel and written. The printed total is that of the input, because it is
// taken before the loop that overwrites the voxels.
int main(int argc, char **argv) {
  // NAN marks a missing -V, so that every number, even 0, remains a possible factor.
  float rate = NAN;
  int rows = 256, columns = 256;
  const std::string usage = readOptionLines(
      argc, argv, 2,
      "<input_file> <output_file>\n\tOnly for maps of bytes. For 16-bit maps, choose the factor "
      "with density-preserve-map -F.",
      {{Option('V', &rate),
        "required: multiply all values by this factor; results are capped at 255, and fractions "
        "are cut off, which makes the total a few per cent too small if the factor is near 1",
        {"<float>", ""}},
       {'X', "number of rows and columns in each slice", &rows, &columns}});
  if (argc < 4) showUsage(usage.c_str());
  if (std::isnan(rate)) fail("option -V is required: the factor for all values");
  printf("VolRate=%f\nSize is [ %d %d ]\nReading input image < %s >\n", rate, rows, columns,
         argv[1]);

  auto map = ReadImg<unsigned char>(argv[1], rows, columns);
  printf("Image Size (%d, %d, %d);\n", rows, columns, map.slices());
  double total = 0;
  for (unsigned char voxel : map) total += voxel;
  printf("totalVol=%f\n", total);

  // With a factor of 1.5, a voxel of 5 gives 7.5 and is stored as 7, and 200 gives 300 and is
  // stored as 255.
  for (unsigned char &voxel : map) voxel = limitToVoxel<unsigned char>(rate * voxel);
  printf("write out put image < %s > \n", argv[2]);
  WriteImg(argv[2], map);
  return 0;
}
