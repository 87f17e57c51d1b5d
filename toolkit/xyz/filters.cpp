/*
 * Builds Gaussian masks, filters and shrinks volumes with them, and applies one level of a Haar
 * transform in place. The Gaussians are separable: one profile is computed per axis, and their
 * product fills the volume. Filtering and smoothed subsampling share one routine that sums over
 * the part of a mask that lies inside the volume. The filters write to a new volume, so that no
 * result feeds into its neighbours, while the wavelets work line by line through a buffer.
 */
#include "toolkit/xyz/filters.h"

#include <cmath>
#include <cstddef>
#include <numeric>

namespace xyz {

namespace {

constexpr float normalDensity = 0.3989423f;  // 1 / sqrt(2 pi)

double bell(float squaredDistance, float sigma) {
  // The conversion to double comes first, so the exponent is computed in double precision even
  // though the arguments are floats.
  return std::exp(-double(squaredDistance) / 2 / sigma / sigma);
}

// Product of one factor per offset, each rounded to single precision.
float bellProduct(int i, int j, int k, float sigma, float height) {
  const auto factor = [=](int offset) { return float(height * bell(offset * offset, sigma)); };
  return factor(i) * factor(j) * factor(k);
}

// A Gaussian over n voxels of the given size.
std::vector<float> profile(int n, int centre, float voxel, float sigma, float height) {
  std::vector<float> values(n);
  for (int i = 0; i < n; i++)
    values[i] = float(height * bell((i - centre) * (i - centre) * (voxel * voxel), sigma));
  return values;
}

// Needs one exponential per profile element instead of one per voxel. Each profile must be at
// least as long as the volume's side along its axis.
void fillWithProduct(dbox &d, const std::vector<float> &alongX, const std::vector<float> &alongY,
                     const std::vector<float> &alongZ) {
  forEachVoxelAtOnce(extent(d),
                     [&](int x, int y, int z) { d[z][y][x] = alongZ[z] * alongY[y] * alongX[x]; });
}

// Sum of term(voxel, weight) over the mask centred on a voxel. Positions outside the volume are
// skipped.
template <class Term>
float sumUnderMask(const dbox &d, const dbox &mask, int x, int y, int z, Term term) {
  // The window has inclusive bounds. With 3 mask columns and x = 0 it spans -1 to 1; the
  // intersection leaves 0 to 1, which use mask columns 1 and 2. The weights that fall outside are
  // dropped, and the others are not rescaled. A mask with an even side reaches one voxel further
  // down than up.
  const int left = x - mask.columns() / 2, above = y - mask.rows() / 2,
            lower = z - mask.slices() / 2;
  const Box window = {left,  left + mask.columns() - 1, above, above + mask.rows() - 1,
                      lower, lower + mask.slices() - 1};
  float sum = 0;
  forEachVoxel(intersection(window, extent(d)), [&](int i, int j, int k) {
    sum += term(d[k][j][i], mask[k - lower][j - above][i - left]);
  });
  return sum;
}

float weighted(float voxel, float weight) {
  return weight * voxel;
}

}  // namespace

float Gaussian_1d(float x, float s) {
  return float(bell(x * x, s));
}

float Gaussian(int i, int j, int k, float s) {
  return s == 0 ? 1 : bellProduct(i, j, k, s, normalDensity / s);
}

float Gaussian_Similarity(int i, int j, int k, float s) {
  return s == 0 ? 1 : bellProduct(i, j, k, s, 1);
}

dbox subsampling_dbox(const dbox &d, int power, float sigma) {
  if (power < 0 || power > 2) stop("Error in subsampling_dbox(): power should be 1 or 2\n");
  // The steps are 1, 2 and 4. The divisions below round down, so 5 columns at step 2 give 2.
  const int step = 1 << power;
  dbox result = new_dbox(d.columns() / step, d.rows() / step, d.slices() / step);
  if (sigma == 0) {
    forEachVoxelAtOnce(extent(result), [&](int x, int y, int z) {
      result[z][y][x] = d[z * step][y * step][x * step];
    });
    return result;
  }

  // Makes the number of taps even and at least 2 for a positive sigma: sigma 1 gives 7, then 8.
  int taps = int(1 + 6 * sigma);
  taps += taps % 2;
  std::vector<float> kernel = profile(taps, taps / 2, 1, sigma, normalDensity / sigma);
  // The cut-off tails and the sampling make the sum differ from 1. Both middle taps share the
  // difference, so that a constant region keeps its value.
  const float missing = 1 - std::accumulate(kernel.begin(), kernel.end(), 0.0f);
  kernel[taps / 2] += missing / 2;
  kernel[taps / 2 - 1] += missing / 2;
  dbox mask = new_dbox(taps, taps, taps);
  fillWithProduct(mask, kernel, kernel, kernel);

  // Samples are taken at the voxels 1, 1 + step, 1 + 2 * step ... At full resolution, the first
  // plane along each axis stays 0.
  const int first = step == 1;
  // At step 2, voxel 3 of the result samples voxel 7. At step 1, `first` is 1 and each index maps
  // to itself. The last sample stays inside the volume in each case.
  const auto sampled = [=](int i) { return (i - first) * step + 1; };
  const Box all = extent(result);
  forEachVoxelAtOnce({first, all.x1, first, all.y1, first, all.z1}, [&](int x, int y, int z) {
    result[z][y][x] = sumUnderMask(d, mask, sampled(x), sampled(y), sampled(z), weighted);
  });
  return result;
}

dbox generate_3d_gaussian_mask(float sigma, float vx, float vy, float vz) {
  const auto alongAxis = [=](float voxel) {
    // Covers about three sigma on each side. Setting the lowest bit makes the count odd, so that
    // there is a middle voxel: sigma 1 and voxel size 2 give 4, then 5.
    const int n = int(std::floor(6 * sigma / voxel + 1 + 0.5)) | 1;
    return profile(n, n / 2, voxel, sigma, normalDensity / sigma);
  };
  const std::vector<float> wx = alongAxis(vx), wy = alongAxis(vy), wz = alongAxis(vz);
  dbox mask = new_dbox(int(wx.size()), int(wy.size()), int(wz.size()));
  fillWithProduct(mask, wx, wy, wz);
  const float sum = std::accumulate(mask.begin(), mask.end(), 0.0f);
  // Correcting only the centre makes the sum 1 and keeps the mask symmetric.
  mask[mask.slices() / 2][mask.rows() / 2][mask.columns() / 2] += 1 - sum;
  return mask;
}

void generate_3d_gaussian_image(dbox &d, int cx, int cy, int cz, float sigma, float vx, float vy,
                                float vz) {
  fillWithProduct(d, profile(d.columns(), cx, vx, sigma, 1), profile(d.rows(), cy, vy, sigma, 1),
                  profile(d.slices(), cz, vz, sigma, 1));
}

dbox filtering_dbox_with_mask(const dbox &d, const dbox &mask) {
  dbox result = new_dbox(d.columns(), d.rows(), d.slices());
  // Slices run one after another, which keeps the progress output in order. The rows of a slice
  // are shared among threads, each of which writes only its own rows.
  for (int z = 0; z < d.slices(); z++) {
    printf("z =%d\n", z);
#pragma omp parallel for
    for (int y = 0; y < d.rows(); y++)
      for (int x = 0; x < d.columns(); x++)
        if (sumUnderMask(d, mask, x, y, z, [](float voxel, float) { return voxel; }) > 0)
          result[z][y][x] = sumUnderMask(d, mask, x, y, z, weighted);
  }
  return result;
}

void smooth_dbox(dbox &d) {
  const Box all = extent(d);
  dbox smoothed = new_dbox(d.columns(), d.rows(), d.slices());
  // Leaving out the outermost voxels keeps each 3 x 3 x 3 neighbourhood inside the volume.
  forEachVoxelAtOnce({1, all.x1 - 1, 1, all.y1 - 1, 1, all.z1 - 1}, [&](int x, int y, int z) {
    float sum = 0;
    forEachVoxel(around(x, y, z, 1), [&](int i, int j, int k) { sum += d[k][j][i]; });
    // There are 27 voxels in `sum`, and the centre is added once more, hence 28. A lone voxel of
    // 28 becomes 2, and each of its neighbours becomes 1.
    smoothed[z][y][x] = (sum + d[z][y][x]) / 28;
  });
  d = std::move(smoothed);
}

namespace {

// Transforms each line of voxels in a box along one axis (0: x, 1: y, 2: z). transform(voxels,
// distance, result) gets the first voxel and the distance in memory between neighbours, and writes
// the new line to `result`.
template <class Transform>
void transformRuns(dbox &d, const Box &box, int axis, Transform transform) {
  // These distances rely on the volume being contiguous, with x running fastest. The cast avoids
  // an int overflow for large slices.
  const ptrdiff_t distances[] = {1, d.columns(), ptrdiff_t(d.columns()) * d.rows()};
  const int counts[] = {box.x1 - box.x0 + 1, box.y1 - box.y0 + 1, box.z1 - box.z0 + 1};
  const int across = (axis + 1) % 3, further = (axis + 2) % 3;
  const ptrdiff_t distance = distances[axis];
  // The transforms reorder a line, so writing directly to the volume would overwrite voxels that
  // are still to be read.
  std::vector<float> run(counts[axis]);
  for (int i = 0; i < counts[across]; i++)
    for (int j = 0; j < counts[further]; j++) {
      float *voxels = &d[box.z0][box.y0][box.x0] + i * distances[across] + j * distances[further];
      transform(voxels, distance, run);
      for (int k = 0; k < counts[axis]; k++) voxels[k * distance] = run[k];
    }
}

}  // namespace

void wt_3d_base_same(dbox &d, int x0, int x1, int y0, int y1, int z0, int z1) {
  for (int axis : {0, 1, 2}) {
    const float scale = axis == 2 ? 0.35355338f : 1;  // 1 / sqrt(2) for each of the three axes
    transformRuns(d, {x0, x1 - 1, y0, y1 - 1, z0, z1 - 1}, axis,
                  [=](const float *v, ptrdiff_t distance, std::vector<float> &run) {
                    // With an odd count, no pair reaches the last element of `run`. It keeps its
                    // initial 0, so the last voxel of the line becomes 0.
                    const size_t half = run.size() / 2;
                    for (size_t k = 0; k < half; k++) {
                      // Before scaling, the pair (3, 5) gives the sum 8 and the difference 2,
                      // which is odd minus even. The inverse depends on this sign.
                      const float even = v[2 * k * distance], odd = v[(2 * k + 1) * distance];
                      run[k] = (odd + even) * scale;
                      run[half + k] = (odd - even) * scale;
                    }
                  });
  }
}

void iwt_3d_base_same(dbox &d, int x0, int x1, int y0, int y1, int z0, int z1) {
  // Undoes the axes in reverse order. Here each axis applies its own factor of 1 / sqrt(2),
  // whereas the forward transform applies all three at the last axis.
  for (int axis : {2, 1, 0})
    transformRuns(d, {x0, x1 - 1, y0, y1 - 1, z0, z1 - 1}, axis,
                  [](const float *v, ptrdiff_t distance, std::vector<float> &run) {
                    const size_t half = run.size() / 2;
                    for (size_t k = 0; k < half; k++) {
                      const float sum = v[k * distance], difference = v[(half + k) * distance];
                      run[2 * k] = (sum - difference) * 0.70710677f;
                      run[2 * k + 1] = (sum + difference) * 0.70710677f;
                    }
                  });
}

}  // namespace xyz
