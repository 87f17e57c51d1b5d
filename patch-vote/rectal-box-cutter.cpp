// Determines the region of interest from the crest points of the rectum, and cuts it out.
#include <algorithm>
#include <stdexcept>

#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"
#include "lib/volume/voxel_value.h"
#include "patch-vote/point_files.h"

namespace {

struct Box {
  int x, y, width, height, slices;
};

// The box is centred on the mean column of the crest points and starts 15 rows before their mean
// row. If there are fewer points than slices, the last point is repeated.
Box placeBox(const std::vector<Point> &crest, int slices, int width, int height, int depth) {
  float sumX = 0, sumY = 0;
  for (int k = 0; k < slices; k++) {
    const Point &point = crest[std::min<size_t>(k, crest.size() - 1)];
    sumX += point[0];
    sumY += point[1];
  }
  return {limitToVoxel<int>(sumX / slices - width / 2), limitToVoxel<int>(sumY / slices - 15),
          width, height, depth};
}

FloatImage<3> cut(const FloatImage<3> &image, const Box &box) {
  const auto [width, height, slices] = image.size;
  const auto fits = [](long first, long count, long size) {
    return first >= 0 && first + count <= size;
  };
  if (!fits(box.x, box.width, width) || !fits(box.y, box.height, height) || box.slices > slices)
    throw std::runtime_error("The region of interest extends outside the image");
  ImageGrid<3> grid = image;
  grid.size = {box.width, box.height, box.slices};
  for (int d = 0; d < 3; d++)
    grid.origin[d] += image.direction[3 * d] * image.spacing[0] * box.x +
                      image.direction[3 * d + 1] * image.spacing[1] * box.y;
  FloatImage<3> region(grid);
  float *row = region.voxels.data();
  for (int z = 0; z < box.slices; z++)
    for (int y = box.y; y < box.y + box.height; y++, row += box.width)
      std::copy_n(&image.voxels[(size_t(z) * height + y) * width + box.x], box.width, row);
  return region;
}

}  // namespace

int main(int argc, char **argv) {
  printForHelp(pointFormat);
  printForHelp(
      "The region starts in the first slice, 15 rows before the mean row of the points, and is "
      "centred on their mean column. Row numbers must increase from posterior to anterior. "
      "ROIInfoTxtFile receives the first column and row, counted from 0, then width and height, as "
      "patch votes on inputImageFile expect them in TestingROI.txt");
  requireArguments(argc, argv, 7,
                   "Usage: \n%s TopSurfacePointTxtFile inputImageFile outputImageFile sizeX sizeY "
                   "sizeZ ROIInfoTxtFile\n");
  guarded({}, [&] {
    const FloatImage<3> image = readFloatImage<3>(argv[2]);
    const std::vector<Point> crest = readPoints(argv[1], true);
    if (crest.empty()) fail("%s: contains no points", argv[1]);
    int size[3];
    for (int d = 0; d < 3; d++) {
      size[d] = toInteger(argv[4 + d]);
      if (size[d] < 1) fail("size%c: %d is below 1", "XYZ"[d], size[d]);
    }
    const Box box = placeBox(crest, image.size[2], size[0], size[1], size[2]);
    // Write the box first: the votes can use it even if the image cannot be cut.
    OutputFile file(argv[7]);
    file.print("%d %d\n%d %d\n", box.x, box.y, box.width, box.height);
    file.close();
    writeFloatImage(argv[3], cut(image, box));
  });
  return 0;
}
