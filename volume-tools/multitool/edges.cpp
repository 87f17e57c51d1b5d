/*
 * Finds edges in a byte volume, or cleans up an edge image, and writes the result to the tool's
 * output. The operations are independent of each other and share only the Tool that names the
 * files and holds the build's settings. Two of them leave the whole computation to the library,
 * and the others loop over the voxels here. Those loops skip a border wide enough for their
 * windows, so voxels near the faces are never computed.
 */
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

// Computes the magnitude of the gradient. Before each derivative, the volume is smoothed along the
// same axis only.
void CannyLikedEdgeDetectionWithGuassianSmoothing(Tool &tool, float sigma) {
  const ByteVolume input = readInput(tool);
  const AxisEdges edges = findAxisEdges(input, sigma, 1, true);
  const auto &[x, y, z] = edges.along;

  puts("merging ...");
  auto result = ByteVolume::like(input);
  // The skipped border is twice the margin that findAxisEdges reports, on all six faces. If a side
  // has at most 4 * edges.margin voxels, the loops do not run at all.
  const int margin = 2 * edges.margin;
  for (int i = margin; i < input.rows() - margin; i++) {
    if (i % 30 == 0) printf("i=%d\n", i);
    for (int k = margin; k < input.slices() - margin; k++)
      for (int j = margin; j < input.columns() - margin; j++) {
        const double dx = x[k][i][j], dy = y[k][i][j], dz = z[k][i][j];
        // Derivatives of 200, 200 and 100 have a magnitude of 300, which does not fit in a byte,
        // hence the limit.
        result[k][i][j] = limitToVoxel<unsigned char>(std::sqrt(dx * dx + dy * dy + dz * dz));
      }
  }
  WriteImg(tool.output, result);
}

void findEdgesInSlices(Tool &tool, float sigma) {
  const ByteVolume edges = Cubic_edgeDetectionBy2DcannyMethod(readInput(tool), sigma);
  puts("Write file!");
  WriteImg(tool.output, edges);
}

// The log and gap settings come from tool.build, not from the caller, so the same sigma can give
// different edges in different builds.
void findEdgesAlongAllAxes(Tool &tool, float sigma) {
  const MultitoolBuild &build = tool.build;
  const ByteVolume edges = Cubic_edgeDetectionBythree2DcannyMethod(readInput(tool), sigma, true,
                                                                   build.edgeLog, build.edgeGap);
  puts("Write file!");
  WriteImg(tool.output, edges);
}

namespace {

// Returns the mean absolute difference between neighbours along one axis, in a window of 3 x 3
// voxels across it. The axes are given as distances in memory.
int meanDifference(const unsigned char *voxel, int along, int across1, int across2) {
  int sum = 0;
  for (int a = -1; a <= 1; a++)
    for (int b = -1; b <= 1; b++) {
      const unsigned char *neighbour = voxel + a * across1 + b * across2;
      // This reads one step ahead along the axis and one step to both sides across it. The caller
      // must therefore stay at least one voxel away from the faces.
      sum += std::abs(neighbour[along] - neighbour[0]);
    }
  return sum / 9;
}

}  // namespace

void GetEdgeFrom3DimageWithoutSmoothing(Tool &tool, int threshold) {
  const ByteVolume input = readInput(tool);
  // Distances in memory between neighbouring rows and slices: for slices of 256 x 256 they are 256
  // and 65536. Neighbouring columns are 1 apart.
  const int rowStep = input.columns(), sliceStep = input.rows() * input.columns();
  auto result = ByteVolume::like(input);
  for (int k = 1; k < input.slices() - 1; k++)
    for (int i = 1; i < input.rows() - 1; i++)
      for (int j = 1; j < input.columns() - 1; j++) {
        const unsigned char *voxel = &input[k][i][j];
        const int z = meanDifference(voxel, sliceStep, rowStep, 1);
        const int x = meanDifference(voxel, rowStep, sliceStep, 1);
        const int y = meanDifference(voxel, 1, sliceStep, rowStep);
        // Half the sum lets a slanted edge pass that is weak along each axis: 20, 20 and 20 give
        // 30, which exceeds a threshold of 25. For 40, 0 and 0 the largest single value, 40,
        // decides.
        result[k][i][j] = std::max({x, y, z, (x + y + z) / 2}) > threshold ? 255 : 0;
      }
  WriteImg(tool.output, result);
}

// Keeps bright voxels that have enough bright neighbours, and clears all others.
void Denoising3DedgeImage(Tool &tool, int halfWidth) {
  if (halfWidth < 0) fail("option -w: the half-width cannot be %d", halfWidth);
  const ByteVolume input = readInput(tool);
  printf("Window Width=%d\n", halfWidth);
  constexpr int bright = 100;
  const long long side = 2LL * halfWidth + 1;
  // Counts the bright voxels in the cube around a position, including the centre. It has no bounds
  // checks, so the loops below must keep halfWidth away from the faces.
  const auto countBright = [&](int slice, int row, int column) {
    long long count = 0;
    for (int k = slice - halfWidth; k <= slice + halfWidth; k++)
      for (int i = row - halfWidth; i <= row + halfWidth; i++)
        for (int j = column - halfWidth; j <= column + halfWidth; j++)
          count += input[k][i][j] > bright;
    return count;
  };
  auto result = ByteVolume::like(input);
  // With a half-width of 1, more than 3 * 3 * 1 = 9 of the 27 voxels must be bright. With 0, the
  // voxel itself is enough. Counting in the input rather than the result keeps the outcome
  // independent of the order of the voxels.
  for (int k = halfWidth; k < input.slices() - halfWidth; k++)
    for (int i = halfWidth; i < input.rows() - halfWidth; i++)
      for (int j = halfWidth; j < input.columns() - halfWidth; j++)
        if (input[k][i][j] > bright && countBright(k, i, j) > side * side * halfWidth)
          result[k][i][j] = input[k][i][j];
  WriteImg(tool.output, result);
}
