// Resamples a volume to a grid with another size and voxel size, centred on the volume or its
// content. Compiled for float and byte voxels.
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

// Maps an output row, column or slice to its position in the input.
struct Axis {
  int size;
  // The centre is a position in input voxels. The ratio is the input's voxel size divided by the
  // output's, so it is above 1 if the output grid is finer.
  float center, ratio;

  // Output index size / 2 lands exactly on the centre. With size 256, centre 100 and ratio 0.5
  // (voxels twice as large in the output), index 128 maps to 100 and index 129 to 102.
  float operator[](int i) const { return center + (i - size / 2) / ratio; }
};
struct Mapping {
  Axis rows, columns, slices;
};

// The result takes its size from the mapping, not from the input. The rules only matter for linear
// interpolation.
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
      argc, argv, 2,
      "<input> <output>" + expectedVoxels<VOXEL>() +
          "\n\tThe input's centre moves to the middle of the output, rounded down. The program "
          "prints its row, column and slice.\n\tAlways give all numbers: -r 2 only changes the "
          "distance between rows.\n\tIf there is content at the edges of the input, pad it first, "
          "or the edges can move by a voxel.",
      {partialLine('d', "number of rows and columns in each slice of the input", &rows, &columns),
       partialLine('D', "number of rows, columns and slices of the output", &size.x, &size.y,
                   &size.z),
       partialLine('r', "distance between the rows, columns and slices of the input, in mm",
                   &voxel.x, &voxel.y, &voxel.z),
       partialLine('R', "the same for the output", &newVoxel.x, &newVoxel.y, &newVoxel.z),
       {'N', "for labels and single slices: take the nearest voxel instead of interpolating",
        &NearestInterpolation},
       {'O', "also resample this volume in the same way, and write it as NAME.iso", &other},
       {'c',
        "for volumes that must still match afterwards: centre the output on the middle of the "
        "input, not on the centroid of its voxels above 10",
        &UseSpaceCenterOfInputImage}});
  requirePositive('D', size.x, size.y, size.z);
  requirePositive('r', voxel.x, voxel.y, voxel.z);
  // The new voxel size is a divisor in the ratio, and the ratio is a divisor in Axis, so neither
  // voxel size may be 0.
  requirePositive('R', newVoxel.x, newVoxel.y, newVoxel.z);
  const char *input = argv[1], *output = argv[2];

  const auto volume = ReadImg<VOXEL>(input, rows, columns);
  printf("Input image size: (%d,%d,%d);    Resolution: (%f,%f,%f)\n", rows, columns,
         volume.slices(), voxel.x, voxel.y, voxel.z);
  printf("Output image size: (%d,%d,%d);   Resolution: (%f,%f,%f)\n", size.x, size.y, size.z,
         newVoxel.x, newVoxel.y, newVoxel.z);
  printf("UseSpaceCenterOfInputImage = %d\n", UseSpaceCenterOfInputImage);

  // If the other volume has more slices than the input, the extra ones are not read.
  Volume<VOXEL> otherVolume;
  if (!other.empty()) {
    printf("%s!\n", other.c_str());
    // A file that cannot be opened leaves the other volume empty for now, so that the main output
    // is still written before the program ends with the error.
    if (canOpen(other)) {
      const int slices = sliceCount(InputFile(other), rows, columns, sizeof(VOXEL), 0, false);
      otherVolume = ReadImg<VOXEL>(other, rows, columns, std::min(slices, volume.slices()));
    }
  }

  // Integer division: 255 rows give centre 127, matching how Axis halves the output size.
  Fvector3d center = {float(rows / 2), float(columns / 2), float(volume.slices() / 2)};
  if (!UseSpaceCenterOfInputImage) {
    const Centroid centroid = contentCentroid(volume, 10);
    printf("sum=(%f,%f,%f) total=%f\n", double(centroid.sum.x), double(centroid.sum.y),
           double(centroid.sum.z), double(centroid.weight));
    // If there is no content, the mean and all positions are NaN, and the output is zero-filled.
    if (centroid.empty() &&
        std::any_of(volume.begin(), volume.end(), [](VOXEL v) { return v != 0; }))
      warn("%s: no voxel is above 10, so the output contains only zeros. Use -c", input);
    const Fvector3d mean = centroid.mean();
    // Whole numbers keep the grids aligned: with equal voxel sizes, each output voxel then falls
    // exactly on an input position and nothing is blurred. A mean of 120.7 becomes 120.
    center = {std::trunc(mean.x), std::trunc(mean.y), std::trunc(mean.z)};
  }
  // Without content the centre is NaN here, and a plain conversion of NaN to int would be
  // undefined.
  printf("\nInput image: center.x=%d center.y=%d center.z=%d\n", limitToVoxel<int>(center.x),
         limitToVoxel<int>(center.y), limitToVoxel<int>(center.z));

  // Going from 1 mm to 0.5 mm voxels gives ratio 2, so neighbouring output voxels lie half an
  // input voxel apart.
  const Mapping mapping = {{size.x, center.x, voxel.x / newVoxel.x},
                           {size.y, center.y, voxel.y / newVoxel.y},
                           {size.z, center.z, voxel.z / newVoxel.z}};
  WriteImg(output, resample(volume, mapping, NearestInterpolation, {/*extrapolate*/ false}));

  if (other.empty()) return 0;
  // If the other volume could not be opened above or has no whole slice, this prints the reason and
  // ends the program.
  if (otherVolume.slices() == 0) ReadImg<VOXEL>(other, rows, columns);
  // Reuses the mapping of the first volume, including its centroid, instead of computing one from
  // this volume. That keeps the two outputs in register. The interpolation rules are the defaults
  // here, not those passed for the first volume.
  const auto carried = resample(otherVolume, mapping, NearestInterpolation, {});
  puts((other + ".iso").c_str());
  WriteImg(other + ".iso", carried);
}
