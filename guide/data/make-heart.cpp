// Writes synthetic scans of a beating heart, one per frame, and a mask of the left ventricle in the
// first frame.
#include <random>
#include <string>

#include "guide/data/heart.h"
#include "lib/image/float_image.h"
#include "lib/program/option_lines.h"

namespace {

// Returns an image of value(position). Each voxel is the mean over 2 x 2 x 4 points, with more
// points across slices because the slices are thick.
template <class Value>
FloatImage<3> drawImage(Value value) {
  ImageGrid<3> grid;
  grid.size = {64, 60, 16};
  grid.spacing = {1.25, 1.25, 4};
  FloatImage<3> image(grid);
  const auto [columns, rows, slices] = grid.size;
  const auto [columnWidth, rowWidth, thickness] = grid.spacing;
  size_t voxel = 0;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++)
      for (int j = 0; j < columns; j++) {
        double sum = 0;
        for (double dk : {-0.375, -0.125, 0.125, 0.375})
          for (double di : {-0.25, 0.25})
            for (double dj : {-0.25, 0.25})
              sum += value(HeartPoint{(i + di - rows / 2) * rowWidth,
                                      (j + dj - columns / 2) * columnWidth,
                                      (k + dk - slices / 2) * thickness});
        image.voxels[voxel++] = float(sum / 16);
      }
  return image;
}

}  // namespace

int main(int argc, char **argv) {
  int frames = 6;
  readOptionLines(argc, argv, 2,
                  "<frame> <ventricle>, for files <frame>1.nii.gz, <frame>2.nii.gz and so on, and "
                  "<ventricle>.nii.gz",
                  {{'n', "number of frames", &frames, 1}});
  std::mt19937 random;
  std::normal_distribution<double> noise(0, 15);
  for (int t = 0; t < frames; t++) {
    const double contraction = heartContraction(t, frames);
    FloatImage<3> scan = drawImage(
        [&](const HeartPoint &p) { return heartIntensity(relaxedPosition(p, contraction)); });
    for (float &voxel : scan.voxels)
      voxel = float(std::max(0.0, std::round(voxel + noise(random))));
    writeFloatImage(argv[1] + std::to_string(t + 1) + ".nii.gz", scan);
  }
  FloatImage<3> ventricle =
      drawImage([](const HeartPoint &p) { return heartTissue(p) == HeartTissue::leftBlood; });
  for (float &voxel : ventricle.voxels) voxel = voxel >= 0.5f;
  writeFloatImage(std::string(argv[2]) + ".nii.gz", ventricle);
}
