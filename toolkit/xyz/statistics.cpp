/*
 * Measures volumes and builds ring masks. The box functions share one search for non-zero voxels
 * and differ in margin and final shape. The histograms share one counting routine that takes a
 * function from voxel index to bin, so masks, rounding and the joint histogram are expressed in
 * that function alone. Volumes passed together must have the same size, because one index
 * addresses both.
 */
#include "toolkit/xyz/statistics.h"

#include <cmath>

namespace xyz {

namespace {

template <class T>
Box contentBox(const Volume<T> &volume, int marginBelowY) {
  const auto [min, max] = extentWhere(volume, 0, -1, [](T voxel) { return voxel != 0; });
  // A negative max.x means that no voxel was found. Without this return, the margins would turn
  // the result into a box that contains voxels.
  if (max.x < 0) return {0, -1, 0, -1, 0, -1};
  return intersection(extent(volume), {min.y - 4, max.y + 4, min.x - marginBelowY, max.x + 4,
                                       min.z - 4, max.z + 4});
}

}  // namespace

Box get_a_smaller_size(const dbox &d) {
  return contentBox(d, 4);
}

Box get_a_smaller_size_bbox(const bbox &b) {
  return contentBox(b, 2);
}

Box get_a_smaller_size_bbox_samexysize(const bbox &b) {
  Box box = contentBox(b, 4);
  // With sides of 10 and 15, the shorter one grows by 5 / 2 = 2 voxels below and by the remaining
  // 3 above. An empty box has two sides of 0 and passes through the second branch unchanged.
  const int wx = box.x1 - box.x0 + 1, wy = box.y1 - box.y0 + 1;
  if (wx < wy) {
    box.x0 -= (wy - wx) / 2;
    box.x1 = box.x0 + wy - 1;
  } else {
    box.y0 -= (wx - wy) / 2;
    box.y1 = box.y0 + wx - 1;
  }
  return box;
}

float image_similarity(const dbox &a, const dbox &b) {
  double sum = 0;
  long long count = 0;
  forEachVoxel(extent(a), [&](int x, int y, int z) {
    // Voxels where neither volume is above 0 are left out, so that shared background does not
    // lower the mean. At least one voxel must qualify, otherwise 0 / 0 gives NaN.
    if (!(a[z][y][x] > 0 || b[z][y][x] > 0)) return;
    sum += std::fabs(a[z][y][x] - b[z][y][x]);
    count++;
  });
  return sum / count;
}

bbox generate_rotation_invariant_mask(int size) {
  bbox mask = new_bbox(size, size, size);
  const float radius = (size - 1) / 2.0f;
  forEachVoxel(extent(mask), [&](int x, int y, int z) {
    const float dx = x - radius, dy = y - radius, dz = z - radius;
    const float r = std::sqrt(dx * dx + dy * dy + dz * dz);
    if (!(r <= 1 + radius)) return;
    // With size 5 the radius is 2: the centre gets 1, a voxel at distance 2 gets 3, and the
    // corners at distance 3.46 exceed 1 + 2 and are skipped above.
    const int ring = int(std::floor(r + 0.5)) + 1;
    // If the size is even, the centre lies between voxels. Subtract 1, so that the innermost ring
    // still has the number 1.
    mask[z][y][x] = size % 2 ? ring : std::max(ring - 1, 1);
  });
  return mask;
}

bbox generate_rotation_invariant_mask_shift(int size, int sx, int sy, int sz) {
  bbox mask = new_bbox(size, size, size);
  const float radius = (size - 1) / 2.0f;
  const int cx = int(sx + radius), cy = int(sy + radius), cz = int(sz + radius);
  forEachVoxel(extent(mask), [&](int x, int y, int z) {
    const float r =
        std::sqrt(float((x - cx) * (x - cx) + (y - cy) * (y - cy) + (z - cz) * (z - cz)));
    // Rings are tried in steps of 0.5 with a tolerance of 0.4, so two can match and the larger one
    // wins. Distance 2.24 matches 2 and 2.5 and gets floor(3.0) + 1 = 4.
    for (float ring = 0; ring < 1 + radius; ring += 0.5f)
      if (std::fabs(r - ring) < 0.4) mask[z][y][x] = int(std::floor(ring + 0.5)) + 1;
  });
  // With a shift, the centre lies outside a cube of one voxel. Its only voxel gets the number 1
  // regardless.
  if (size == 1) mask[0][0][0] = 1;
  return mask;
}

namespace {

constexpr int withoutBin = -1;

// The range is checked before the conversion to int, so huge values and NaN end up without a bin.
// For 256 bins, 255.4 goes to bin 255 and 255.5 to none.
int binOf(float value, int bins) {
  const double bin = std::floor(value + 0.5);
  return bin >= 0 && bin < bins ? int(bin) : withoutBin;
}

// binAt(i) is the bin of the i-th voxel.
template <class BinAt>
void countBins(size_t voxels, float *histogram, int bins, BinAt binAt) {
  std::vector<long long> counts(bins);
  long long total = 0;
  for (size_t i = 0; i < voxels; i++) {
    const int bin = binAt(i);
    if (bin == withoutBin) continue;
    counts[bin]++;
    total++;
  }
  // The divisor is the number of voxels that have a bin, not the size of the volume. If there are
  // none, the histogram is all 0.
  for (int i = 0; i < bins; i++) histogram[i] = total ? float(counts[i]) / total : 0;
}

signal maskedHistogram(const dbox &d, const bbox &mask, int bins) {
  signal histogram(bins);
  countBins(d.size(), histogram.data(), bins,
            [&](size_t i) { return mask.data()[i] ? binOf(d.data()[i], bins) : withoutBin; });
  return histogram;
}

}  // namespace

void calculate_histogram_bbox_void(const bbox &b, float *histogram) {
  countBins(b.size(), histogram, 256, [&](size_t i) { return b.data()[i]; });
}

void calculate_histogram_void(const dbox &d, float *histogram) {
  countBins(d.size(), histogram, 256, [&](size_t i) { return binOf(d.data()[i], 256); });
}

signal calculate_histogram_bbox(const bbox &b) {
  signal histogram(256);
  calculate_histogram_bbox_void(b, histogram.data());
  return histogram;
}

signal calculate_histogram(const dbox &d) {
  signal histogram(256);
  calculate_histogram_void(d, histogram.data());
  return histogram;
}

signal calculate_histogram_mask(const dbox &d, const bbox &mask) {
  return maskedHistogram(d, mask, 256);
}

signal calculate_histogram_mask128(const dbox &d, const bbox &mask) {
  return maskedHistogram(d, mask, 128);
}

float vec_dist2(const float *a, const float *b, int n) {
  float sum = 0;
  for (int i = 0; i < n; i++) sum += (a[i] - b[i]) * (a[i] - b[i]);
  return sum;
}

dbox calculate_3d_gradient_dd(const dbox &d) {
  dbox gradient = new_dbox(d.columns(), d.rows(), d.slices());
  const Box all = extent(d);
  // Leaving out the faces keeps both neighbours on each axis inside the volume. The two lie 2
  // voxels apart, hence the halving: 10 and 20 give 5 per voxel.
  forEachVoxelAtOnce({1, all.x1 - 1, 1, all.y1 - 1, 1, all.z1 - 1}, [&](int x, int y, int z) {
    const float gz = (d[z + 1][y][x] - d[z - 1][y][x]) / 2;
    const float gx = (d[z][y][x + 1] - d[z][y][x - 1]) / 2;
    const float gy = (d[z][y + 1][x] - d[z][y - 1][x]) / 2;
    gradient[z][y][x] = std::sqrt(gz * gz + gx * gx + gy * gy);
  });
  return gradient;
}

image histogram_gi(const dbox &d, const dbox &mask) {
  const dbox gradient = calculate_3d_gradient_dd(d);
  image histogram = new_image(256, 256);
  countBins(d.size(), histogram.data(), 256 * 256, [&](size_t i) {
    const int row = binOf(d.data()[i], 256), column = binOf(gradient.data()[i], 256);
    // Both bins must be valid before they are combined: row 3 and column 7 give 775, but a column
    // of -1 would land in the row before.
    const bool counts = mask.data()[i] > 0 && row != withoutBin && column != withoutBin;
    return counts ? row * 256 + column : withoutBin;
  });
  return histogram;
}

dbox calculate_brainboundary(const dbox &d) {
  dbox boundary = new_dbox(d.columns(), d.rows(), d.slices());
  const Box all = extent(d);
  forEachVoxelAtOnce({2, all.x1 - 2, 2, all.y1 - 2, 2, all.z1 - 2}, [&](int x, int y, int z) {
    int background = 0;
    forEachVoxel(around(x, y, z, 2), [&](int i, int j, int k) { background += d[k][j][i] == 0; });
    // 50 zeros give a share of 0.4 and the value 204, and so do 75 zeros with 0.6. As 125 is odd,
    // exactly half never occurs, and the highest value is about 253.
    const float share = background / 125.0f;
    boundary[z][y][x] = float(share <= 0.5 ? 255 * share / 0.5 : 255 * (1 - (share - 0.5) / 0.5));
  });
  return boundary;
}

}  // namespace xyz
