#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "libvolume/canny.h"
#include "libvolume/fail.h"
#include "libvolume/files.h"
#include "libvolume/voxel_value.h"
#include "volume-tools/multitool/operations.h"
#include "volume-tools/plane.h"

namespace {

// The kernel of the two-dimensional detector, but normalised to a mean, and derivatives as they
// are.
EdgeKernel makeKernel(float sigma) {
  EdgeKernel kernel(sigma, false);
  for (int k = 0; k < kernel.width; k++)
    fprintf(stderr, "a,b,c: %f,%f,%f\n", gaussian(k, sigma), gaussian(k - 0.5f, sigma),
            gaussian(k + 0.5f, sigma));
  printf("n=%d\n", kernel.width);
  for (int k = 0; k < kernel.width; k++) printf("dG[%d]=%f\n", k, kernel.derivative[k]);

  float sum = kernel.smoothing[0];
  for (int k = 1; k < kernel.width; k++) sum += 2 * kernel.smoothing[k];
  for (int k = 0; k < kernel.width; k++) {
    kernel.smoothing[k] = float(kernel.smoothing[k]) / sum;
    kernel.derivative[k] = float(kernel.derivative[k]);
  }
  return kernel;
}

// Visits every row that keeps this distance from the borders, and shows every thirtieth.
template <class Visit>
void visitRows(const ByteVolume &volume, int margin, Visit visit) {
  for (int i = margin; i < volume.rows() - margin; i++) {
    if (i % 30 == 0) printf("i=%d\n", i);
    for (int k = margin; k < volume.slices() - margin; k++) visit(k, i);
  }
}

}  // namespace

// The gradient's magnitude. Each derivative is taken of the volume smoothed along its own axis.
void CannyLikedEdgeDetectionWithGuassianSmoothing(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  const int rows = input.rows(), columns = input.columns(), slices = input.slices();
  printf("Sigma=%f\n", sigma);
  const EdgeKernel kernel = makeKernel(sigma);
  const int margin = kernel.width - 1;

  struct Axis {
    int step;  // between neighbours
    const char *message;
    Volume<float> values;
  } axes[] = {{columns, "pass x", {rows, columns, slices}},
              {1, "pass y", {rows, columns, slices}},
              {rows * columns, "pass z", {rows, columns, slices}}};
  fputs("smoothing pic\n", stderr);
  puts("succeeded in memory application!");
  visitRows(input, margin, [&](int k, int i) {
    for (Axis &axis : axes)
      for (int j = margin; j < columns - margin; j++)
        axis.values[k][i][j] = float(kernel.smooth(input[k][i], j, axis.step));
  });
  for (Axis &axis : axes) {
    Volume<float> derivative(rows, columns, slices);
    visitRows(input, margin, [&](int k, int i) {
      for (int j = margin; j < columns - margin; j++)
        derivative[k][i][j] = float(kernel.derive(axis.values[k][i], j, axis.step));
    });
    axis.values = std::move(derivative);
    puts(axis.message);
  }

  puts("merging ...");
  ByteVolume result(rows, columns, slices);
  visitRows(input, 2 * margin, [&](int k, int i) {
    for (int j = 2 * margin; j < columns - 2 * margin; j++) {
      const double x = axes[0].values[k][i][j], y = axes[1].values[k][i][j],
                   z = axes[2].values[k][i][j];
      result[k][i][j] = limitToVoxel<unsigned char>(std::sqrt(x * x + y * y + z * z));
    }
  });
  WriteImg(tool.output, result);
}

namespace {

void showSlice(int slice) {
  if (slice % 10 == 0) printf("%dth slice\n", slice);
}

// Finds the edges in every plane along the axis; voxels keep the strongest.
void addEdgesAlong(char axis, const ByteVolume &input, float sigma, void (*report)(int),
                   ByteVolume &result) {
  const int planes = axis == 'x' ? input.rows() : axis == 'y' ? input.columns() : input.slices();
  for (int index = 0; index < planes; index++) {
    report(index);
    const ByteVolume image = planeOf(input, axis, index);
    const int rows = image.rows(), columns = image.columns();
    ByteVolume strength(rows, columns, 1), edges(rows, columns, 1), direction(rows, columns, 1);
    canny_core(columns, rows, image.data(), strength.data(), edges.data(), direction.data(), sigma);
    for (int p = 0; p < rows; p++)
      for (int q = 0; q < columns; q++) {
        unsigned char &voxel = voxelOfPlane(result, axis, index, p, q);
        voxel = std::max(voxel, edges[0][p][q]);
      }
  }
}

}  // namespace

void Cubic_edgeDetectionBy2DcannyMethod(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  printf("\n\n2D Canny edge detector for 3D application, with Guassian sigma=%f\n\n", sigma);
  auto result = ByteVolume::like(input);
  addEdgesAlong('z', input, sigma, showSlice, result);
  puts("Write file!");
  WriteImg(tool.output, result);
}

void Cubic_edgeDetectionBythree2DcannyMethod(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  const char *gap = tool.build.headingGap;
  printf("%sthree 2D Canny edge detector for 3D application, with Guassian sigma=%f%s", gap, sigma,
         gap);
  auto result = ByteVolume::like(input);
  for (const char axis : {'z', 'x', 'y'}) {
    printf("%s%c dimension\n", gap, toupper(axis));
    addEdgesAlong(axis, input, sigma, tool.build.showsRows ? showSlice : showDot, result);
    if (!tool.build.showsRows) printf("\n");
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
