#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "lib/program/fail.h"
#include "lib/volume/plane_edges.h"
#include "lib/volume/volume_edges.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/multitool/operations.h"

// The gradient's magnitude. Each derivative is taken of the volume smoothed along its own axis.
void CannyLikedEdgeDetectionWithGuassianSmoothing(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  const AxisEdges edges = findAxisEdges(input, sigma, 1, true);
  const auto &[x, y, z] = edges.along;

  puts("merging ...");
  auto result = ByteVolume::like(input);
  const int margin = 2 * edges.margin;
  for (int i = margin; i < input.rows() - margin; i++) {
    if (i % 30 == 0) printf("i=%d\n", i);
    for (int k = margin; k < input.slices() - margin; k++)
      for (int j = margin; j < input.columns() - margin; j++) {
        const double dx = x[k][i][j], dy = y[k][i][j], dz = z[k][i][j];
        result[k][i][j] = limitToVoxel<unsigned char>(std::sqrt(dx * dx + dy * dy + dz * dz));
      }
  }
  WriteImg(tool.output, result);
}

namespace {

void showSlice(int slice) {
  if (slice % 10 == 0) printf("%dth slice\n", slice);
}

void report(int planes, void (*show)(int)) {
  for (int plane = 0; plane < planes; plane++) show(plane);
}

}  // namespace

void Cubic_edgeDetectionBy2DcannyMethod(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  printf("\n\n2D Canny edge detector for 3D application, with Guassian sigma=%f\n\n", sigma);
  auto result = ByteVolume::like(input);
  report(input.slices(), showSlice);
  detectInPlanes(input, Planes::slices, result, ByteEdges(sigma));
  puts("Write file!");
  WriteImg(tool.output, result);
}

void Cubic_edgeDetectionBythree2DcannyMethod(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  const char *gap = tool.build.headingGap;
  printf("%sthree 2D Canny edge detector for 3D application, with Guassian sigma=%f%s", gap, sigma,
         gap);
  auto result = ByteVolume::like(input);
  const struct {
    char name;
    Planes planes;
    int count;
  } axes[] = {{'Z', Planes::slices, input.slices()},
              {'X', Planes::rows, input.rows()},
              {'Y', Planes::columns, input.columns()}};
  for (const auto &[name, planes, count] : axes) {
    printf("%s%c dimension\n", gap, name);
    report(count, tool.build.showsRows ? showSlice : showDot);
    if (!tool.build.showsRows) printf("\n");
    detectInPlanes(input, planes, result, ByteEdges(sigma));
  }
  puts("Write file!");
  WriteImg(tool.output, result);
}

namespace {

// The mean difference between neighbours along one axis over a window of 3 x 3 along the others.
// The axes are given by the steps between their voxels.
int meanDifference(const unsigned char *voxel, int along, int across1, int across2) {
  int sum = 0;
  for (int a = -1; a <= 1; a++)
    for (int b = -1; b <= 1; b++) {
      const unsigned char *neighbour = voxel + a * across1 + b * across2;
      sum += std::abs(neighbour[along] - neighbour[0]);
    }
  return sum / 9;
}

}  // namespace

void GetEdgeFrom3DimageWithoutSmoothing(Tool &tool, int threshold) {
  const ByteVolume input = readInput(tool);
  const int rowStep = input.columns(), sliceStep = input.rows() * input.columns();
  auto result = ByteVolume::like(input);
  for (int k = 1; k < input.slices() - 1; k++)
    for (int i = 1; i < input.rows() - 1; i++)
      for (int j = 1; j < input.columns() - 1; j++) {
        const unsigned char *voxel = &input[k][i][j];
        const int z = meanDifference(voxel, sliceStep, rowStep, 1);
        const int x = meanDifference(voxel, rowStep, sliceStep, 1);
        const int y = meanDifference(voxel, 1, sliceStep, rowStep);
        result[k][i][j] = std::max({x, y, z, (x + y + z) / 2}) > threshold ? 255 : 0;
      }
  WriteImg(tool.output, result);
}

// Keeps the bright voxels that have enough bright neighbours.
void Denoising3DedgeImage(Tool &tool, int halfWidth) {
  if (halfWidth < 0) fail("option -w: a half-width of %d is not possible", halfWidth);
  const ByteVolume input = readInput(tool);
  printf("Window Width=%d\n", halfWidth);
  constexpr int bright = 100;
  const long long side = 2LL * halfWidth + 1;
  const auto countBright = [&](int slice, int row, int column) {
    long long count = 0;
    for (int k = slice - halfWidth; k <= slice + halfWidth; k++)
      for (int i = row - halfWidth; i <= row + halfWidth; i++)
        for (int j = column - halfWidth; j <= column + halfWidth; j++)
          count += input[k][i][j] > bright;
    return count;
  };
  auto result = ByteVolume::like(input);
  for (int k = halfWidth; k < input.slices() - halfWidth; k++)
    for (int i = halfWidth; i < input.rows() - halfWidth; i++)
      for (int j = halfWidth; j < input.columns() - halfWidth; j++)
        if (input[k][i][j] > bright && countBright(k, i, j) > side * side * halfWidth)
          result[k][i][j] = input[k][i][j];
  WriteImg(tool.output, result);
}
