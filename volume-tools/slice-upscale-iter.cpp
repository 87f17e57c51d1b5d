// Zooms one image by bilinear interpolation.
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  float zoom = 1;
  int x_size = 256, y_size = 256;
  // Fewer than two names and three words of options get the usage text.
  readOptionLines(argc, argv, argc < 6 ? argc : 2,
                  "<image> <output>, and at least two of the options",
                  {{'s', "factor by which the image grows", &zoom},
                   {'x', "rows of the image", &x_size, 1},
                   {'y', "columns of the image", &y_size, 1}});
  const char *input = argv[1], *output = argv[2];
  printf(" zoom=%d\n x-size=%d\n y-size=%d\n\n", limitToVoxel<int>(zoom), x_size, y_size);

  printf("Zoomed by %f.\n", zoom);
  const int new_x = limitToVoxel<int>(x_size * zoom), new_y = limitToVoxel<int>(y_size * zoom);
  if (new_x < 1 || new_y < 1) fail("option -s: a zoom of %g leaves no image", zoom);
  printf("new_x=%d   new_y=%d\n\n", new_x, new_y);

  const auto image = ReadImg<unsigned char>(input, x_size, y_size, 1);
  // A second slice, whatever it holds, makes the first an interior one for the sampler.
  Volume<unsigned char> source(x_size, y_size, 2);
  std::copy(image.begin(), image.end(), source.begin());
  Volume<unsigned char> result(new_x, new_y, 1);
  for (int i = 0; i < new_x; i++)
    for (int j = 0; j < new_y; j++)
      result[0][i][j] = InterpolatedIntensity(source, i / zoom, j / zoom, 0);
  puts("Write file!");
  WriteImg(output, result);
}
