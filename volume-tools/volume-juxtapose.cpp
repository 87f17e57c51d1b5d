// Places two volumes side by side, cropped to the content of the first.
#include "lib/volume/extent.h"
#include "volume-tools/volume_pair.h"

// Places the box from `min` to `max` of both volumes side by side. The last row of the box is left
// out. In the second volume, the first and last column of the box are left out as well.
Volume<unsigned char> PlaceTwoImgsSidebySide(const VolumePair &pair, Ivector3d min, Ivector3d max) {
  const int rows = max.x - min.x, width = max.y - min.y;
  const int slices = std::max(pair.first.slices(), pair.second.slices());
  printf("size: %d %d %d\n", rows, 2 * width, slices);

  Volume<unsigned char> result(rows, 2 * width, slices);
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < result.rows(); i++)
      for (int j = 0; j < result.columns(); j++) {
        const bool left = j <= width;
        const auto &volume = left ? pair.first : pair.second;
        if (k < volume.slices())
          result[k][i][j] = volume[k][min.x + i][min.y + (left ? j : j - width)];
      }
  return result;
}

int main(int argc, char **argv) {
  VolumePair pair;
  int Width = 0;
  readOptionLines(
      argc, argv, 3,
      "<left> <right> <output>\n\tCrops the slices of both volumes to the content of the left one. "
      "Prints the size of the result: rows, columns, slices.",
      pair.options({{'w',
                     "margin around the content of the left volume, in voxels; give at least 1, or "
                     "the edge of the content is cut off",
                     &Width}}));
  pair.printSettings();
  puts("");
  pair.read(argv[1], argv[2]);

  auto [min, max] = contentExtent(pair.first, 0, 1000, -1000);
  printf("(%d,%d)<->(%d,%d)\n", min.x, min.y, max.x, max.y);
  Width = std::min(Width, pair.image_size);
  min.x = std::max(0, min.x - Width);
  min.y = std::max(0, min.y - Width);
  max.x = std::min(pair.image_size - 1, max.x + Width);
  max.y = std::min(pair.image_size - 1, max.y + Width);
  printf("selected: (%d,%d)<->(%d,%d)\n", min.x, min.y, max.x, max.y);

  if (max.x <= min.x || max.y <= min.y)
    fail("%s: the box around its content has no area; unless all voxels are 0, enlarge it with -w",
         argv[1]);

  const auto result = PlaceTwoImgsSidebySide(pair, min, max);
  puts(argv[3]);
  WriteImg(argv[3], result);
}
