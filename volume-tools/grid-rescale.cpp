// Resamples a volume onto a grid of another size and voxel size, a centre of the input on the
// centre of the output. One source for float and byte voxels.
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

// The input positions of the output's rows, columns or slices.
struct Axis {
  int size;
  float center, ratio;

  float operator[](int i) const { return center + (i - size / 2) / ratio; }
};
struct Mapping {
  Axis rows, columns, slices;
};

Volume<VOXEL> resample(const Volume<VOXEL> &volume, const Mapping &to, bool nearest,
                       CellRules rules) {
  puts(nearest ? "Nearest interpolation!" : "linear interpolation!");
  Volume<VOXEL> result(to.rows.size, to.columns.size, to.slices.size);
  for (int k = 0; k < result.slices(); k++)
    for (int i = 0; i < result.rows(); i++)
      for (int j = 0; j < result.columns(); j++)
        result[k][i][j] =
            nearest ? NearestIntensity(volume, to.rows[i], to.columns[j], to.slices[k])
                    : InterpolatedIntensity(volume, to.rows[i], to.columns[j], to.slices[k], rules);
  puts("Write sampled file!");
  return result;
}

int main(int argc, char **argv) {
  int rows = 256, columns = 256;
  Ivector3d size = {256, 256, 124};
  Fvector3d voxel = {1, 1, 1}, newVoxel = {1, 1, 1};
  bool NearestInterpolation = false, UseSpaceCenterOfInputImage = false;
  std::string other;
  readOptionLines(
      argc, argv, 2, "<input> <output>",
      {partialLine('d', "rows and columns of the input's slices", &rows, &columns),
       partialLine('D', "rows, columns and slices of the output", &size.x, &size.y, &size.z),
       partialLine('r', "distances between the input's rows, columns and slices, in mm", &voxel.x,
                   &voxel.y, &voxel.z),
       partialLine('R', "those of the output", &newVoxel.x, &newVoxel.y, &newVoxel.z),
       {'N', "take the nearest voxel, as for labels; else interpolate", &NearestInterpolation},
       {'O', "resample this volume in the same way, too; the result gets its name and .iso",
        &other},
       {'c', "the input's middle becomes that of the output; else its content's centre does",
        &UseSpaceCenterOfInputImage}});
  requirePositive('D', size.x, size.y, size.z);
  requirePositive('r', voxel.x, voxel.y, voxel.z);
  requirePositive('R', newVoxel.x, newVoxel.y, newVoxel.z);
  const char *input = argv[1], *output = argv[2];

  const auto volume = ReadImg<VOXEL>(input, rows, columns);
  printf("Input image size: (%d,%d,%d);    Resolution: (%f,%f,%f)\n", rows, columns,
         volume.slices(), voxel.x, voxel.y, voxel.z);
  printf("Output image size: (%d,%d,%d);   Resolution: (%f,%f,%f)\n", size.x, size.y, size.z,
         newVoxel.x, newVoxel.y, newVoxel.z);
  printf("UseSpaceCenterOfInputImage = %d\n", UseSpaceCenterOfInputImage);

  // Positions count as inside the other volume only where they are inside the input, too.
  Volume<VOXEL> otherVolume;
  if (!other.empty()) {
    printf("%s!\n", other.c_str());
    if (canOpen(other)) {
      const int slices = sliceCount(InputFile(other), rows, columns, sizeof(VOXEL));
      otherVolume = ReadImg<VOXEL>(other, rows, columns, std::min(slices, volume.slices()));
    }
  }

  Fvector3d center = {float(rows / 2), float(columns / 2), float(volume.slices() / 2)};
  if (!UseSpaceCenterOfInputImage) {
    const Centroid centroid = contentCentroid(volume, 10);
    printf("sum=(%f,%f,%f) total=%f\n", double(centroid.sum.x), double(centroid.sum.y),
           double(centroid.sum.z), double(centroid.weight));
    // Without content this is not-a-number, and so is every position: the output is empty.
    const Fvector3d mean = centroid.mean();
    center = {std::trunc(mean.x), std::trunc(mean.y), std::trunc(mean.z)};
  }
  printf("\nInput image: center.x=%d center.y=%d center.z=%d\n", limitToVoxel<int>(center.x),
         limitToVoxel<int>(center.y), limitToVoxel<int>(center.z));

  const Mapping mapping = {{size.x, center.x, voxel.x / newVoxel.x},
                           {size.y, center.y, voxel.y / newVoxel.y},
                           {size.z, center.z, voxel.z / newVoxel.z}};
  WriteImg(output, resample(volume, mapping, NearestInterpolation, {/*extrapolate*/ false}));

  if (other.empty()) return 0;
  // Reading it again ends the program with what was wrong.
  if (otherVolume.slices() == 0) ReadImg<VOXEL>(other, rows, columns);
  const auto carried = resample(otherVolume, mapping, NearestInterpolation, {});
  puts((other + ".iso").c_str());
  WriteImg(other + ".iso", carried);
}
