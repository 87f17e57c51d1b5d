// Writes the surface of a segmented structure as a text isosurface.
#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "lib/program/files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/gaussian_filter.h"
#include "lib/volume/volume_files.h"

namespace {

// Returns, for each voxel, the fraction of its neighbourhood that belongs to the structure. The
// surface is where this fraction is 0.5.
Volume<float> sharesOf(const Volume<unsigned char> &labels, int label) {
  auto mask = Volume<float>::like(labels);
  std::transform(labels.begin(), labels.end(), mask.begin(), [&](int v) { return v == label; });
  return filterVolume(makeGaussianFilter(1, 0.01), mask, [](int) {});
}

struct Surface {
  std::vector<Fvector3d> vertices;  // row, column, slice
  std::vector<Ivector3d> triangles;
};

// Divides the volume into cubic cells with sides of `step` voxels. Each cell that the surface
// crosses gets one vertex, at the mean of the points where the surface crosses the cell's edges.
// Two triangles join the vertices of the four cells around a crossed edge.
Surface surfaceOf(const Volume<float> &shares, int step) {
  using Corner = std::array<int, 3>;  // in steps; a cell is identified by its first corner
  const auto depth = [&](const Corner &c) {
    const int row = c[0] * step, column = c[1] * step, slice = c[2] * step;
    return (shares.contains(slice, row, column) ? shares[slice][row][column] : 0) - 0.5f;
  };
  struct Crossings {
    int vertex;
    Fvector3d sum = {0, 0, 0};
    int count = 0;
  };
  std::map<Corner, Crossings> cells;
  Surface surface;
  const Corner end = {shares.rows() / step + 1, shares.columns() / step + 1,
                      shares.slices() / step + 1};
  for (int k = -1; k < end[2]; k++)
    for (int i = -1; i < end[0]; i++)
      for (int j = -1; j < end[1]; j++)
        for (int axis : {0, 1, 2}) {
          const Corner from = {i, j, k};
          Corner to = from;
          to[axis]++;
          const float a = depth(from), b = depth(to);
          if ((a > 0) == (b > 0)) continue;
          float at[3] = {float(i), float(j), float(k)};
          at[axis] += a / (a - b);

          int around[4];
          for (int n : {0, 1, 2, 3}) {
            Corner cell = from;
            cell[(axis + 1) % 3] -= n == 1 || n == 2;
            cell[(axis + 2) % 3] -= n >= 2;
            Crossings &crossings =
                cells.try_emplace(cell, Crossings{int(cells.size())}).first->second;
            crossings.sum = crossings.sum + Fvector3d{at[0], at[1], at[2]} * float(step);
            crossings.count++;
            around[n] = crossings.vertex;
          }
          if (b > 0) std::swap(around[1], around[3]);
          surface.triangles.push_back({around[0], around[1], around[2]});
          surface.triangles.push_back({around[0], around[2], around[3]});
        }
  surface.vertices.resize(cells.size());
  for (const auto &[corner, crossings] : cells)
    surface.vertices[crossings.vertex] = crossings.sum / float(crossings.count);
  return surface;
}

}  // namespace

int main(int argc, char **argv) {
  int rows = 256, columns = 256, label = 255, step = 1;
  readOptionLines(argc, argv, 2, "<segmentation> <isosurface>",
                  {{'d', "number of rows and columns in each slice", &rows, &columns},
                   {'v', "label of the structure", &label},
                   {'s', "approximate size of the triangles, in voxels", &step, 1}});
  requirePositive('d', rows, columns);
  const Surface surface =
      surfaceOf(sharesOf(ReadImg<unsigned char>(argv[1], rows, columns), label), step);
  if (surface.vertices.empty())
    fail("%s: label %d is missing or too small to have a surface", argv[1], label);

  OutputFile text(argv[2]);
  text.print("%d\n", int(surface.vertices.size()));
  for (const Fvector3d &p : surface.vertices) text.print("%f %f %f\n", p.y, p.x, p.z);
  text.print("%d\n", int(surface.triangles.size()));
  for (const Ivector3d &t : surface.triangles) text.print("%d %d %d\n", t.x + 1, t.y + 1, t.z + 1);
  text.close();
}
