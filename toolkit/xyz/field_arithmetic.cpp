/*
 * Arithmetic on deformation fields, which store one displacement in voxels per grid node and are
 * indexed [z][y][x]. get_deformation_point yields the position to which a node moves,
 * get_deformation_fpoint the displacement at a fractional position. Loops that write only their
 * own voxel use forEachVoxelAtOnce, whereas those that add to shared nodes use forEachVoxel and
 * divide by the collected weights or hits afterwards.
 */
#include "toolkit/xyz/field_arithmetic.h"

#include <cmath>
#include <numeric>

#include "lib/volume/voxel_value.h"

namespace xyz {

void add_deformationfield(const deformationfield &a, const deformationfield &b,
                          deformationfield &out) {
  forEachVoxelAtOnce(extent(a), [&](int x, int y, int z) {
    const Fvector3d v = a[z][y][x];
    // Looks up b where a has moved the voxel, not at the voxel itself. `out` must not be the same
    // field as b, whose other voxels are still needed.
    out[z][y][x] = v + get_deformation_fpoint(b, x + v.x, y + v.y, z + v.z);
  });
}

void minus_deformationfield(const deformationfield &a, const deformationfield &b,
                            deformationfield &out) {
  forEachVoxelAtOnce(extent(a), [&](int x, int y, int z) {
    // The voxel's own position cancels out, which leaves the difference of the displacements.
    out[z][y][x] = get_deformation_point(a, x, y, z) - get_deformation_point(b, x, y, z);
  });
}

namespace {

// The corners of the grid cell that contains a position, plus one more layer of nodes around them.
Box nodesAround(const Fvector3d &p) {
  // For x = 2.3 the range is 1 to 4; for exactly 2 it is 1 to 3, as floor and ceil coincide.
  const Ivector3d low = nearestVoxel({std::floor(p.x), std::floor(p.y), std::floor(p.z)});
  const Ivector3d high = nearestVoxel({std::ceil(p.x), std::ceil(p.y), std::ceil(p.z)});
  return {low.x - 1, high.x + 1, low.y - 1, high.y + 1, low.z - 1, high.z + 1};
}

void subtractWithin(const Box &box, const deformationfield &a, const deformationfield &b,
                    deformationfield &out) {
  dbox weights = new_dbox(a.columns(), a.rows(), a.slices());
  // `out` first collects sums, so it must start at zero. It must not be a or b, which are read
  // afterwards.
  clear_deformationfield(out);
  forEachVoxel(box, [&](int x, int y, int z) {
    const Fvector3d from = get_deformation_point(b, x, y, z);
    const Fvector3d to = get_deformation_point(a, x, y, z);
    forEachVoxel(intersection(nodesAround(from), box), [&](int nx, int ny, int nz) {
      const Fvector3d node{float(nx), float(ny), float(nz)};
      const float weight = std::exp(-distance_3d_f(node, from));
      // The displacement is measured from the node, not from `from`, so that the node itself lands
      // on `to`.
      out[nz][ny][nx] = out[nz][ny][nx] + (to - node) * weight;
      weights[nz][ny][nx] += weight;
    });
  });
  write_dbox(weights, "test.img", "float", 1);
  // Turns the sums into weighted means. Nodes with almost no weight become 0, which also avoids a
  // division by zero.
  forEachVoxelAtOnce(box, [&](int x, int y, int z) {
    const float weight = weights[z][y][x];
    out[z][y][x] = weight > 0.01 ? out[z][y][x] / weight : Fvector3d{0, 0, 0};
  });
}

}  // namespace

void subtract_deformationfield(const deformationfield &a, const deformationfield &b,
                               deformationfield &out) {
  subtractWithin(extent(a), a, b, out);
}

void subtract_deformationfield_smallsize(const deformationfield &a, const deformationfield &b,
                                         deformationfield &out, int x0, int x1, int y0, int y1,
                                         int z0, int z1) {
  // Boxes include both ends, so the bounds 10 and 20 cover 11 to 19. Voxels outside the box keep
  // the 0 from clearing.
  subtractWithin(intersection(extent(a), {x0 + 1, x1 - 1, y0 + 1, y1 - 1, z0 + 1, z1 - 1}), a, b,
                 out);
}

deformationfield inverse_deformationfield(const deformationfield &f) {
  puts("begin inverse deformationfield");
  deformationfield inverse = new_deformationfield(f.columns(), f.rows(), f.slices());
  dbox hits = new_dbox(f.columns(), f.rows(), f.slices());
  forEachVoxel(extent(f), [&](int x, int y, int z) {
    // Starts from 27 points per voxel, at thirds of the grid spacing, so that fewer targets are
    // missed where the field stretches the volume.
    forEachVoxel({0, 2, 0, 2, 0, 2}, [&](int i, int j, int k) {
      const Fvector3d start{x + i / 3.0f, y + j / 3.0f, z + k / 3.0f};
      const Fvector3d v = get_deformation_fpoint(f, start.x, start.y, start.z);
      const Ivector3d target = nearestVoxel(start + v);
      // Points that leave the volume have no voxel to contribute to.
      if (!f.contains(target.z, target.y, target.x)) return;
      hits[target.z][target.y][target.x]++;
      Fvector3d &sum = inverse[target.z][target.y][target.x];
      sum = sum - v;
    });
  });
  int reached = 0;
  forEachVoxel(extent(f), [&](int x, int y, int z) {
    // Skipping voxels without hits avoids a division by zero and keeps their initial value.
    if (hits[z][y][x] == 0) return;
    inverse[z][y][x] = inverse[z][y][x] / hits[z][y][x];
    reached++;
  });
  printf("number = %d\n", reached);
  return inverse;
}

void Calculate_Jakobian(const deformationfield &f, dbox &J) {
  const Box whole = extent(f);
  forEachVoxelAtOnce(whole, [&](int x, int y, int z) {
    // Neighbours are clamped to the volume, so the divisor right - left is 2 inside and 1 at a
    // face.
    const int left = std::max(x - 1, 0), right = std::min(x + 1, whole.x1);
    const int above = std::max(y - 1, 0), below = std::min(y + 1, whole.y1);
    const int lower = std::max(z - 1, 0), upper = std::min(z + 1, whole.z1);
    // One-sided differences at the faces. An axis with a single voxel is treated as undeformed.
    Fvector3d dx{1, 0, 0}, dy{0, 1, 0}, dz{0, 0, 1};
    if (right > left)
      dx = (get_deformation_point(f, right, y, z) - get_deformation_point(f, left, y, z)) /
           (right - left);
    if (below > above)
      dy = (get_deformation_point(f, x, below, z) - get_deformation_point(f, x, above, z)) /
           (below - above);
    if (upper > lower)
      dz = (get_deformation_point(f, x, y, upper) - get_deformation_point(f, x, y, lower)) /
           (upper - lower);
    // Determinant of the matrix with the columns dx, dy and dz. A pure stretch with f.x = 0.1 * x
    // gives dx.x = 1.1 and a determinant of 1.1; a zero field gives 1.
    J[z][y][x] = dx.x * dy.y * dz.z + dy.x * dz.y * dx.z + dx.y * dy.z * dz.x - dz.x * dy.y * dx.z -
                 dy.x * dx.y * dz.z - dx.x * dz.y * dy.z;
  });
  const float max = std::accumulate(J.begin(), J.end(), 0.0f, fmaxf);
  const float min = std::accumulate(J.begin(), J.end(), 1.0f, fminf);
  printf("max is %d\nmin is %d\n", limitToVoxel<int>(max), limitToVoxel<int>(min));
}

}  // namespace xyz
