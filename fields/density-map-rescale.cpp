#include <cmath>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace {

const char usage[] =
    R"(Usage: density-map-rescale input_file output_file
       -V <float>     : volume rate
       -X <int, int>  : size of input image in XY plane
)";

}  // namespace

int main(int argc, char **argv) {
  if (argc < 4) showUsage(usage);
  float rate = NAN;
  int rows = 256, columns = 256;
  readCommandLine(argc, argv, 2, usage, {{'V', &rate}, {'X', &rows, &columns}});
  if (std::isnan(rate)) fail("option -V: the volume rate is needed");
  printf("VolRate=%f\nSize is [ %d %d ]\nReading input image < %s >\n", rate, rows, columns,
         argv[1]);

  auto map = ReadImg<unsigned char>(argv[1], rows, columns);
  printf("Image Size (%d, %d, %d);\n", rows, columns, map.slices());
  float total = 0;
  for (unsigned char voxel : map) total += voxel;
  printf("totalVol=%f\n", total);

  for (unsigned char &voxel : map) voxel = limitToVoxel<unsigned char>(rate * voxel);
  printf("write out put image < %s > \n", argv[2]);
  WriteImg(argv[2], map);
  return 0;
}
