// Enlarges a single image by bilinear interpolation.
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  float zoom = 1;
  int x_size = 256, y_size = 256;
  // With fewer than five arguments, the usage text is shown.
  readOptionLines(
      argc, argv, argc < 6 ? argc : 2, "<image> <output> and at least two options",
      {{'s', "zoom factor; the last pixel of the input, in the lower right corner, becomes 0",
        &zoom},
       {'x', "number of rows in the image", &x_size, 1},
       {'y', "number of columns in the image", &y_size, 1}});
  const char *input = argv[1], *output = argv[2];
  printf(" zoom=%d\n x-size=%d\n y-size=%d\n\n", limitToVoxel<int>(zoom), x_size, y_size);

  printf("Zoomed by %f.\n", zoom);
  const int new_x = limitToVoxel<int>(x_size * zoom), new_y = limitToVoxel<int>(y_size * zoom);
  if (new_x < 1 || new_y < 1)
    fail("option -s: with a zoom factor of %g the image has no pixels", zoom);
  printf("new_x=%d   new_y=%d\n\n", new_x, new_y);

  const auto image = ReadImg<unsigned char>(input, x_size, y_size, 1);
  // Interpolation needs a next slice. It has weight 0, so its content does not matter.
  Volume<unsigned char> source(x_size, y_size, 2);
  std::copy(image.begin(), image.end(), source.begin());
  Volume<unsigned char> result(new_x, new_y, 1);
  for (int i = 0; i < new_x; i++)
    for (int j = 0; j < new_y; j++)
      result[0][i][j] = InterpolatedIntensity(source, i / zoom, j / zoom, 0);
  puts("Write file!");
  WriteImg(output, result);
}
