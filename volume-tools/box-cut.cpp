// Cuts a box out of a volume, at a given corner or around what the volume holds. One source for
// the four voxel types.
#include "lib/program/command_line.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

constexpr char usage[] =
    "USAGE: " PROGRAM
    " <Input_Img> <Output_Img>\n"
    "\t \n"
    "\t -d <int,int>             : input image's dimensions at X and Y,  default:256,256\n"
    "\t -D <int,int,int>         : output image's dimensions at X,Y,Z,   default:256,256,124\n"
    "\t -c <int>,<int>,<int>     : upper corner (minx, miny,minz); default:0,0,0\n"
    "\t -a <int>                 : get bounding box automatically, with provided threshold "
    "(default:0) \n"
    "\t \n";

// Where a box of this size begins so that the extent lies in its middle.
int cornerAround(int min, int max, int size, char axis) {
  const int extent = max - min + 1;
  if (extent > size) {
    printf("the size of cropped image on %c is too short!\n", axis);
    return min;
  }
  return std::max(0, min - (size - extent) / 2);
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256, threshold = 0;
  Ivector3d size = {256, 256, 124}, corner = {0, 0, 0};
  bool automatic = false;
  readCommandLine(argc, argv, 2, usage,
                  {{'d', &rows, &columns},
                   {'D', &size.x, &size.y, &size.z},
                   {'c', &corner.x, &corner.y, &corner.z},
                   followedBy({'a', &threshold}, [&] { automatic = true; })});
  requirePositive('D', size.x, size.y, size.z);
  const char *input = argv[1], *output = argv[2];
  printf("thresold=%d\n", threshold);

  const auto volume = ReadImg<VOXEL>(input, rows, columns);
  printf("%s:\n", input);
  printf("Input image size:  (%d,%d,%d)\n", rows, columns, volume.slices());
  printf("Output image size: (%d,%d,%d)\n", size.x, size.y, size.z);

  if (automatic) {
    const auto [min, max] = contentExtent(volume, threshold, 10000000, -10000000);
    printf("min=(%d,%d,%d)  max=(%d,%d,%d)\n", min.x, min.y, min.z, max.x, max.y, max.z);
    corner = {cornerAround(min.x, max.x, size.x, 'x'), cornerAround(min.y, max.y, size.y, 'y'),
              cornerAround(min.z, max.z, size.z, 'z')};
  }
  printf("upper corner:      (%d,%d,%d)\n", corner.x, corner.y, corner.z);

  printf("  Output image: %s\n", output);
  WriteImg(output, cutBox(volume, corner, size.x, size.y, size.z));
}
