#include "toolkit/xyz/volume_warp.h"

#include <bitset>
#include <cmath>
#include <functional>

#include "lib/volume/voxel_value.h"
#include "toolkit/xyz/filters.h"
#include "toolkit/xyz/points.h"

namespace xyz {

void volume_transform_interpolation(const dbox &source, const deformationfield &f, dbox &out) {
  forEachVoxelAtOnce(extent(f), [&](int x, int y, int z) {
    const Fvector3d target = get_deformation_point(f, x, y, z);
    out[z][y][x] = interpolate_dbox(source, target.x, target.y, target.z);
  });
}

dbox volume_transform(const dbox &source, const deformationfield &f) {
  dbox out = new_dbox(f.columns(), f.rows(), f.slices());
  volume_transform_interpolation(source, f, out);
  for (size_t i = 0; i < f.size(); i++)
    if (!(length(f.data()[i]) < 100)) out.data()[i] = 0;
  return out;
}

void volume_transform_nointerpolation(const dbox &source, const deformationfield &f, dbox &out) {
  forEachVoxelAtOnce(extent(f), [&](int x, int y, int z) {
    const Ivector3d t = nearestVoxel(get_deformation_point(f, x, y, z));
    if (source.contains(t.z, t.y, t.x)) out[z][y][x] = source[t.z][t.y][t.x];
  });
}

void volume_transformation(dbox &V, const dbox &source, const deformationfield &f) {
  const Box grid = extent(f);
  dbox warped = new_dbox(V.columns(), V.rows(), V.slices());
  forEachVoxelAtOnce(extent(source), [&](int x, int y, int z) {
    bool nearContent = false;
    forEachVoxel(intersection(grid, around(x, y, z, 1)),
                 [&](int i, int j, int k) { nearContent = nearContent || V[k][j][i] != 0; });
    if (!nearContent) return;
    const Ivector3d t = nearestVoxel(get_deformation_point(f, x, y, z));
    warped[z][y][x] = source[std::clamp(t.z, 0, grid.z1)][std::clamp(t.y, 0, grid.y1)]
                            [std::clamp(t.x, 0, grid.x1)];
  });
  V = std::move(warped);
}

namespace {

// Relabels all voxels that the field moves and whose label is below the threshold, except on the
// faces of the volume. A voxel becomes grey matter (150) if its neighbourhood has more than twice
// as many voxels of grey matter as of all lower labels together, otherwise CSF (10).
void vote(dbox &labels, const deformationfield &f, float threshold) {
  dbox voted = labels.copy();
  const Box all = extent(f);
  forEachVoxelAtOnce({1, all.x1 - 1, 1, all.y1 - 1, 1, all.z1 - 1}, [&](int x, int y, int z) {
    if (!(length(f[z][y][x]) > 0) || !(labels[z][y][x] < threshold)) return;
    int grey = 0, lower = 0;
    forEachVoxel(around(x, y, z, 1), [&](int i, int j, int k) {
      grey += labels[k][j][i] == 150;
      lower += labels[k][j][i] < 150;
    });
    voted[z][y][x] = 2 * lower < grey ? 150 : 10;
  });
  labels = std::move(voted);
}

// Distributes each voxel over the eight voxels around its target. Returns the total weight that
// each voxel received. Voxels with a weight above 0.1 are divided by their weight.
dbox splat(const dbox &source, const deformationfield &f, dbox &out) {
  dbox weights = new_dbox(f.columns(), f.rows(), f.slices());
  forEachVoxel(extent(f), [&](int x, int y, int z) {
    const Fvector3d target = get_deformation_point(f, x, y, z);
    const Fvector3d base{std::floor(target.x), std::floor(target.y), std::floor(target.z)};
    const Fvector3d fraction = target - base;
    const Ivector3d corner = nearestVoxel(base);
    forEachVoxel({0, 1, 0, 1, 0, 1}, [&](int dx, int dy, int dz) {
      const int i = corner.x + dx, j = corner.y + dy, k = corner.z + dz;
      if (!out.contains(k, j, i)) return;
      const float weight = (dx ? fraction.x : 1 - fraction.x) * (dy ? fraction.y : 1 - fraction.y) *
                           (dz ? fraction.z : 1 - fraction.z);
      out[k][j][i] += weight * source[z][y][x];
      weights[k][j][i] += weight;
    });
  });
  for (size_t i = 0; i < out.size(); i++)
    if (weights.data()[i] > 0.1) out.data()[i] /= weights.data()[i];
  return weights;
}

// Fills the voxels that received a weight of at most 0.1, layer by layer from their face
// neighbours. Each gets the third largest of the six values, or 0 if fewer than three are above 0.
void fillHoles(dbox &out, dbox &weights) {
  const auto reached = [&](const Ivector3d &p) { return weights[p.z][p.y][p.x] > 0.1; };
  points holes;
  forEachVoxel(extent(out), [&](int x, int y, int z) {
    if (!reached({x, y, z})) holes.push_back({x, y, z});
  });
  bool progress;
  do {
    points left, filled;
    std::vector<float> fillings;
    for (const Ivector3d &hole : holes) {
      float values[6] = {};
      int neighbours = 0;
      for (int i = 0; i < 6; i++) {
        Ivector3d p = hole;
        (i / 2 == 0 ? p.x : i / 2 == 1 ? p.y : p.z) += i % 2 ? 1 : -1;
        if (!out.contains(p.z, p.y, p.x)) continue;
        values[i] = out[p.z][p.y][p.x];
        neighbours += reached(p);
      }
      if (neighbours == 0) {
        left.push_back(hole);
        continue;
      }
      std::sort(values, values + 6, std::greater<>());
      filled.push_back(hole);
      fillings.push_back(std::max(values[2], 0.0f));
    }
    for (size_t i = 0; i < filled.size(); i++) {
      const Ivector3d &p = filled[i];
      out[p.z][p.y][p.x] = fillings[i];
      weights[p.z][p.y][p.x] = 1;
    }
    progress = !filled.empty();
    holes = left;
    printf("got = %d\n", int(holes.size()));
  } while (!holes.empty() && progress);
  // Holes only remain if no voxel was moved into the volume at all.
  for (const Ivector3d &p : holes) out[p.z][p.y][p.x] = 0;
}

float nearestLabel(float value) {
  const float labels[] = {0, 10, 50, 150, 250};
  return *std::min_element(labels, labels + 5, [=](float a, float b) {
    return std::fabs(a - value) < std::fabs(b - value);
  });
}

}  // namespace

dbox volume_transform_forward(const dbox &source, const deformationfield &f) {
  dbox out = source.copy();
  forEachVoxel(extent(f), [&](int x, int y, int z) {
    const float label = source[z][y][x];
    const Ivector3d t = nearestVoxel(get_deformation_point(f, x, y, z));
    if (label > 0 && out.contains(t.z, t.y, t.x) && label < out[t.z][t.y][t.x])
      out[t.z][t.y][t.x] = label;
  });
  vote(out, f, 160);
  vote(out, f, 100);
  return out;
}

dbox volume_transform_forward_splat(const dbox &source, const deformationfield &f) {
  dbox out = new_dbox(f.columns(), f.rows(), f.slices());
  dbox weights = splat(source, f, out);
  fillHoles(out, weights);
  std::bitset<256> found;
  for (float v : source) found.set(limitToVoxel<unsigned char>(v));
  if (found.count() <= 5) std::transform(out.begin(), out.end(), out.begin(), nearestLabel);
  return out;
}

dbox volume_transform_forward_splat_simple(const dbox &source, const deformationfield &f,
                                           bool labels) {
  dbox out = new_dbox(f.columns(), f.rows(), f.slices());
  splat(source, f, out);
  if (labels)
    for (float &v : out) {
      v = nearestLabel(v);
      if (v == 50) v = 10;
    }
  return out;
}

}  // namespace xyz
