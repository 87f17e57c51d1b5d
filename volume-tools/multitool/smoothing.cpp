#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/program/fail.h"
#include "lib/volume/extent.h"
#include "lib/volume/float_volume.h"
#include "lib/volume/gaussian_filter.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/multitool/operations.h"
#include "volume-tools/stretch.h"

namespace {

// Applies value() to every voxel and returns the results as floats.
template <class Value>
Volume<float> mapped(const ByteVolume &volume, Value value) {
  auto result = Volume<float>::like(volume);
  std::transform(volume.begin(), volume.end(), result.begin(), value);
  return result;
}

void showLine(int row) {
  printf("i=%d\n", row);
}
void showDot(int row) {
  if (row % 10 != 0) return;
  putchar('.');
  fflush(stdout);
}

struct Content {
  double sum = 0;
  int count = 0;
};

// Returns the sum and the number of voxels above 0.
template <class T>
Content contentOf(const Volume<T> &volume) {
  Content content;
  for (T voxel : volume)
    if (voxel > 0) {
      content.sum += voxel;
      content.count++;
    }
  return content;
}

void writeRounded(const Tool &tool, const Volume<float> &volume) {
  WriteImg(tool.output, stretchToBytes(volume, [](float voxel) {
             return limitToVoxel<unsigned char>(voxel + 0.5);
           }));
}

}  // namespace

void Smoothing3DimageWithGuassian(Tool &tool) {
  const ByteVolume input = readInput(tool);
  printf("Smooth_Sigma=%f\n", tool.sigma);
  const GaussianFilter filter = makeGaussianFilter(tool.sigma, 0.005);
  filter.print();

  if (!tool.build.showsRows) printf("working ");
  const Volume<float> smooth =
      filterVolume(filter, toFloats(input), tool.build.showsRows ? showLine : showDot);
  if (!tool.build.showsRows) printf(" write file ");
  writeRounded(tool, smooth);
  if (!tool.build.showsRows) printf("done\n");
}

// Smooths only among voxels above the focus intensity, so that the region keeps its shape and does
// not mix with the background. The total intensity is preserved.
void Smoothing3DimageWithShapeBasedGuassian(Tool &tool) {
  const ByteVolume input = readInput(tool);
  const int focus = tool.build.hasFocus ? tool.focus : 0;
  printf("\n\nStarting ...\nSmooth_Sigma=%f\nfilterCoefficientThreshold=%f\n", tool.sigma, 0.1);
  const GaussianFilter filter = makeGaussianFilter(tool.sigma, 0.1f);
  filter.print();

  // The weighted mean only includes voxels above the focus: all others are 0 both in the filtered
  // volume and in the sum of the weights.
  const auto inside = mapped(input, [=](int voxel) { return voxel > focus; });
  const auto weights = filterVolume(filter, inside, [](int) {});
  auto current = mapped(input, [=](int voxel) { return voxel > focus ? voxel : 0; });
  for (int t = 0; t < tool.smoothTimes; t++) {
    if (tool.build.showsRows)
      printf("The %dth smoothing time ...\n", t);
    else
      printf("Smoothing time %d ...\nworking ", t + 1);
    current = filterVolume(filter, current, tool.build.showsRows ? showLine : showDot);
    for (size_t p = 0; p < input.size(); p++)
      current.data()[p] = input.data()[p] > focus ? current.data()[p] / weights.data()[p] : 0;
    if (!tool.build.showsRows) printf(" done!\n");
  }
  for (size_t p = 0; p < input.size(); p++)
    if (tool.smoothTimes < 1)
      current.data()[p] = 0;
    else if (input.data()[p] <= focus)
      current.data()[p] = input.data()[p];

  const Content before = contentOf(input), after = contentOf(current);
  printf("original: average=%f, num=%f\n", before.sum / before.count, double(before.count));
  printf("current:  average=%f, num=%f\n", after.sum / after.count, double(after.count));
  for (float &voxel : current) voxel = float(voxel * (before.sum / after.sum));
  writeRounded(tool, current);
}

// Running mean across slices. At the ends, it includes fewer slices.
void UrethraSmooth(Tool &tool, int halfWidth) {
  if (halfWidth < 0) fail("option -U: the half-width cannot be %d", halfWidth);
  const ByteVolume input = readInput(tool);
  printf("Urethra smoothing\n%s\n", tool.input.c_str());

  auto result = ByteVolume::like(input);
  const int sliceSize = input.rows() * input.columns();
  std::vector<int> sums(sliceSize);
  int first = 0, end = 0;  // slices included in `sums`
  for (int k = 0; k < input.slices(); k++) {
    printf("k=%d\n", k);
    for (; end < input.slices() && end - k <= halfWidth; end++)
      for (int p = 0; p < sliceSize; p++) sums[p] += input[end][0][p];
    for (; k - first > halfWidth; first++)
      for (int p = 0; p < sliceSize; p++) sums[p] -= input[first][0][p];
    for (int p = 0; p < sliceSize; p++) result[k][0][p] = float(sums[p]) / float(end - first);
  }

  puts("write smooth result ...");
  WriteImg(tool.output, result);
}

namespace {

bool touchesBackground(const ByteVolume &volume, int slice, int row, int column) {
  for (int k = slice - 1; k <= slice + 1; k++)
    for (int i = row - 1; i <= row + 1; i++)
      for (int j = column - 1; j <= column + 1; j++)
        if (volume.contains(k, i, j) && volume[k][i][j] == 0) return true;
  return false;
}

}  // namespace

// Each pass clears the dark voxels that touch the background.
void EroseImageFrom0Background(Tool &tool, int times) {
  ByteVolume volume = readInput(tool);
  printf("Erose_times=%d\n%s\n", times, tool.input.c_str());
  const Fvector3d centre = contentCentroid(volume, 10).mean();
  printf("center.x=%f center.y=%f center.z=%f\n", centre.x, centre.y, centre.z);

  // In these regions, towards the last slices and rows, one pass can remove many layers: a cleared
  // voxel immediately counts as background for the next ones.
  const auto runsAhead = [&](int slice, int row, int column) {
    const float aside = std::fabs(column - centre.y);
    return slice > centre.z + 13 || row > centre.x + 55 || (aside <= 2 && slice > centre.z + 2) ||
           (aside <= 6 && (slice > centre.z + 10 || row > centre.x + 40));
  };
  bool changed = true;
  for (int t = 0; t < times && changed; t++) {
    changed = false;
    auto eroded = ByteVolume::like(volume);
    for (int k = 0; k < volume.slices(); k++)
      for (int i = 0; i < volume.rows(); i++)
        for (int j = 0; j < volume.columns(); j++) {
          unsigned char &voxel = volume[k][i][j];
          const bool cleared = voxel >= 1 && voxel <= 99 && touchesBackground(volume, k, i, j);
          eroded[k][i][j] = cleared ? 0 : voxel;
          changed |= cleared;
          if (cleared && runsAhead(k, i, j)) voxel = 0;
        }
    volume = std::move(eroded);
  }

  puts("write erose result ...");
  WriteImg(tool.output, volume);
}
