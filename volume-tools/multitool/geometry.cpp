/*
 * Moves, scales, crops and resamples byte volumes. An operation reads the tool's input, builds a
 * new volume or changes the one it read, and writes it to the tool's output. x runs along rows, y
 * along columns and z along slices, while volumes are indexed by slice, row and column. The zooms
 * and the crop are placed around a centroid of the voxels above 10, which may not exist, and the
 * helpers then make the output all zeros. Resizing goes through one helper that copies voxels
 * without blending them.
 */
#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstdlib>

#include "lib/program/command_line.h"
#include "lib/program/fail.h"
#include "lib/volume/extent.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/multitool/operations.h"
#include "volume-tools/plane.h"

namespace {

// Positions on the last row, column or slice are inside the volume, even where two of these meet.
constexpr CellRules wholeVolume = {true, true};

// Slice spacing divided by voxel width.
constexpr float sliceThickness = 2;

// Returns the centroid of the content. If there is none, the operation clears all voxels.
Centroid findCentre(const Tool &tool, const ByteVolume &volume) {
  // The caller must expect an empty centroid: its mean is no usable position, and this function
  // only warns about it.
  const Centroid centroid = contentCentroid(volume, 10);
  if (centroid.empty())
    warn("%s: no voxel is above 10, so the output contains only zeros", tool.input.c_str());
  return centroid;
}

// Returns the centroid rather than its mean, so that the caller can still test whether it is
// empty.
Centroid printCentre(const Tool &tool, const ByteVolume &volume) {
  const Centroid centroid = findCentre(tool, volume);
  const Fvector3d centre = centroid.mean();
  printf("center.x=%f center.y=%f center.z=%f\n", centre.x, centre.y, centre.z);
  return centroid;
}

// Enlarges the volume by `ratio`, and by twice as much across slices, and moves `centre` to the
// middle. sample(row, column, slice) returns the input's value. If the volume has no content, the
// centre is NaN and all voxels are 0.
template <class Sample>
ByteVolume zoomed(const ByteVolume &volume, Fvector3d centre, float ratio, Sample sample) {
  auto result = ByteVolume::like(volume);
  // Going backwards from each output voxel to its source leaves no holes. With 256 rows, a ratio
  // of 2 and centre.x = 100, output row 128 shows input row 100, and row 138 shows row 105. Across
  // slices, 4 steps in the output are 4 / 2 / 2 = 1 step in the input. The output keeps the size
  // of the input.
  for (int k = 0; k < result.slices(); k++)
    for (int i = 0; i < result.rows(); i++)
      for (int j = 0; j < result.columns(); j++)
        result[k][i][j] = sample(centre.x + (i - result.rows() / 2) / ratio,
                                 centre.y + (j - result.columns() / 2) / ratio,
                                 centre.z + (k - result.slices() / 2) / ratio / sliceThickness);
  return result;
}

}  // namespace

void Reflect3DImageByHalfY(Tool &tool, int column) {
  const ByteVolume input = readInput(tool);
  puts(tool.build.reflectHeading);
  auto result = ByteVolume::like(input);
  for (int k = 0; k < input.slices(); k++)
    for (int i = 0; i < input.rows(); i++)
      for (int j = 0; j < input.columns(); j++) {
        // For column 100, j = 90 is paired with 110. The 64-bit product keeps a large column
        // number from overflowing.
        const long long mirrored = 2LL * column - j;
        const bool inside = mirrored >= 0 && mirrored < input.columns();
        // A voxel whose mirror image lies outside is averaged with itself and so stays the same.
        // Other averages are rounded down: 10 and 15 give 12.
        result[k][i][j] = (input[k][i][j] + input[k][i][inside ? mirrored : j]) / 2;
      }
  puts("Write file!");
  WriteImg(tool.output, result);
}

void Scale3DsegmentedImage(Tool &tool, float ratio) {
  const ByteVolume input = readInput(tool);
  printf("enlarge rate=%f, Z_THICKINK=%f\n", ratio, sliceThickness);
  const Fvector3d centre = printCentre(tool, input).mean();
  // Each output voxel is a copy of a single input voxel, so no label appears that was not in the
  // segmentation, apart from the 0 used outside.
  const ByteVolume result = zoomed(input, centre, ratio, [&](float row, float column, float slice) {
    const Cell cell = locate(row, column, slice, input, wholeVolume);
    return cell.kind == Cell::outside ? 0 : input[cell.slice][cell.row][cell.column];
  });
  puts("Write file!");
  WriteImg(tool.output, result);
}

namespace {

// Returns the centre entered by the user or, if the user declines, the centroid of the content.
Fvector3d askForCentre(const Tool &tool, const ByteVolume &volume, Fvector3d preset) {
  printf("Input the center manually or automatically detect the image center (y/n):");
  // The prompt does not end in a newline, so it might not be visible before the program waits for
  // the answer.
  fflush(stdout);
  // Only a lower-case y leads to manual input; any other answer selects the centroid.
  if (getchar() == 'y') {
    Fvector3d centre = preset;
    printf("Input the center manually, i.e. x=%f y=%f z=%f\n", preset.x, preset.y, preset.z);
    // Coordinates that are not entered keep their preset values.
    [[maybe_unused]] const int given = scanf("%f%f%f", &centre.x, &centre.y, &centre.z);
    printf("center.x=%f center.y=%f center.z=%f\n", centre.x, centre.y, centre.z);
    return centre;
  }
  const Centroid centroid = findCentre(tool, volume);
  const Fvector3d centre = centroid.mean();
  double sum = 0;
  for (unsigned char voxel : volume)
    if (voxel > 10) sum += voxel;
  printf("center.x=%f center.y=%f center.z=%f   ratio=%f\n", centre.x, centre.y, centre.z,
         sum / (255.0 * centroid.weight));
  return centre;
}

}  // namespace

void Dig3DpartANDscaleIt(Tool &tool) {
  const Fvector3d preset = {135, 122, 60};
  printf("Will extract a 3D part cented at (%f, %f, %f),\nand then zoomed by %f.\n", preset.x,
         preset.y, preset.z, tool.scaleRatio);
  const ByteVolume input = readInput(tool);
  const Fvector3d centre = askForCentre(tool, input, preset);
  printf("\nscaling in z direction:%f\n", sliceThickness);
  // Unlike Scale3DsegmentedImage, this interpolates between neighbouring voxels. That suits grey
  // values, but in a label volume it would create values that are not labels.
  const ByteVolume result =
      zoomed(input, centre, tool.scaleRatio, [&](float row, float column, float slice) {
        return InterpolatedIntensity(input, row, column, slice, wholeVolume);
      });
  puts("Write file!");
  WriteImg(tool.output, result);
}

// The three sizes are distances from the centre, not full widths. Voxels outside the box are set
// to 0 and the volume keeps its dimensions, so positions do not shift.
void CropPartOfImgAroundCenterOfImg(Tool &tool, int rows, int columns, int slices) {
  ByteVolume volume = readInput(tool);
  printf("sX=%d sY=%d sZ=%d\n\n\n%s\n", rows, columns, slices, tool.input.c_str());
  // The extent is only printed. The box depends on the centroid alone.
  const auto [min, max] = contentExtent(volume, 10, 2000, -100);
  printf("z_min=%d z_max=%d dif=%d\n", min.z, max.z, max.z - min.z);
  printf("x: (%d->%d)\ny: (%d->%d)\n", min.x, max.x, min.y, max.y);
  const Centroid centroid = printCentre(tool, volume);
  const Fvector3d centre = centroid.mean();
  const auto isKept = [&](int k, int i, int j) {
    // This test must come first: without content the centre is NaN, and converting NaN to int is
    // undefined.
    if (centroid.empty()) return false;
    // The conversion drops the fraction towards zero. With centre.x = 100.5 and rows = 10, row 91
    // is at -9.5, becomes -9 and is kept, while row 90 becomes -10 and is cleared. Rows 91 to 110
    // remain.
    const int x = int(i - centre.x), y = int(j - centre.y), z = int(k - centre.z);
    // Three fewer slices are kept after the centre than before it.
    return std::abs(x) < rows && std::abs(y) < columns && z > -long(slices) && z < slices - 3L;
  };
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        if (!isKept(k, i, j)) volume[k][i][j] = 0;
  puts("write cropping result ...");
  WriteImg(tool.output, volume);
}

namespace {

// Resamples without interpolation: each position is rounded down to a voxel.
ByteVolume resampled(char option, const ByteVolume &volume, float rate, float sliceRate) {
  // At a rate of 2, positions 10 and 11 both read voxel 5; at 0.5, position 10 reads voxel 20. The
  // upper limit n - 1 catches a quotient that float rounding pushes past the last voxel.
  const auto index = [](int position, float rate, int n) {
    return std::min(limitToVoxel<int>(position / rate), n - 1);
  };
  ByteVolume result(limitToVoxel<int>(rate * volume.rows()),
                    limitToVoxel<int>(rate * volume.columns()),
                    limitToVoxel<int>(sliceRate * volume.slices()));
  // A small rate can reduce a dimension to 0. Stopping here avoids writing an empty file.
  if (result.size() == 0)
    fail("option -%c: nothing is left of the %d x %d x %d voxels", option, volume.rows(),
         volume.columns(), volume.slices());
  for (int k = 0; k < result.slices(); k++)
    for (int i = 0; i < result.rows(); i++) {
      const unsigned char *row =
          volume[index(k, sliceRate, volume.slices())][index(i, rate, volume.rows())];
      for (int j = 0; j < result.columns(); j++)
        result[k][i][j] = row[index(j, rate, volume.columns())];
    }
  return result;
}

}  // namespace

void CropCertainSliceAndZoomItOutputIt(Tool &tool, char letter, int index, float zoom) {
  // The zoom is used as a divisor in resampled, so it must be checked before any work is done.
  requirePositive('Z', zoom);
  const ByteVolume input = readInput(tool);
  if (tool.build.showsSizes)
    printf("zoomed size: %d %d %d\n\n", limitToVoxel<int>(input.rows() * zoom),
           limitToVoxel<int>(input.columns() * zoom), limitToVoxel<int>(input.slices() * zoom));
  puts(tool.input.c_str());
  const char axis = tolower(letter);
  if (axis != 'x' && axis != 'y' && axis != 'z') {
    // An unknown axis only gives a warning and returns without output, whereas a plane number out
    // of range below ends in an error.
    warn("option -Z: must start with x, y or z; no plane was written");
    return;
  }

  // The number of planes along an axis is the size of the volume in that direction, so valid
  // indices are 0 to planes - 1.
  const int planes = axis == 'x' ? input.rows() : axis == 'y' ? input.columns() : input.slices();
  if (index < 0 || index >= planes)
    fail("option -Z: the volume has no plane %d along %c", index, axis);
  // The plane is itself a volume, and the slice rate of 1 keeps the zoom within the plane.
  const ByteVolume image = resampled('Z', planeOf(input, axis, index), zoom, 1);
  if (axis == 'x') printf("Slice=%d\n", index);
  printf("zoomed size: %d %d\n\nwrite image ...\n", image.rows(), image.columns());
  WriteImg(tool.output, image);
}

// The rates multiply the size: 0.5 halves a dimension and 2 doubles it. Rows and columns share one
// rate, and slices have their own.
void SampleDownImg(Tool &tool, float rate, float sliceRate) {
  requirePositive('S', rate, sliceRate);
  const ByteVolume input = readInput(tool);
  const ByteVolume result = resampled('S', input, rate, sliceRate);
  printf("Input  image size: %d, %d, %d\n", input.rows(), input.columns(), input.slices());
  printf("Output image size: %d, %d, %d\n", result.rows(), result.columns(), result.slices());
  WriteImg(tool.output, result);
}

void AddBlankSlice(Tool &tool, int slices) {
  const ByteVolume input = readInput(tool);
  printf("%s\nwrite image ...\n", tool.input.c_str());
  // `slices` is the total wanted, not the number to add: 60 slices become 100 for 100, and stay 60
  // for 40.
  ByteVolume result(input.rows(), input.columns(), std::max(slices, input.slices()));
  // Rows and columns are unchanged, so a plain copy puts every slice back at its own number and
  // the added ones come last.
  std::copy(input.begin(), input.end(), result.begin());
  WriteImg(tool.output, result);
}

void RemoveCertainSliceOfImg(Tool &tool, int slice) {
  ByteVolume volume = readInput(tool);
  printf("SliceNo=%d\n%s\n", slice, tool.input.c_str());
  // This check must precede the fill, which would otherwise write outside the volume.
  if (!volume.contains(slice, 0, 0)) fail("option -R: the volume has no slice %d", slice);
  // The slice is blanked, not taken out, so later slices keep their numbers.
  std::fill_n(volume[slice][0], size_t(volume.rows()) * volume.columns(), 0);
  puts("write image ...");
  WriteImg(tool.output, volume);
}
