#include "registration/intensity-pair/internal_structure.h"

#include <array>
#include <cmath>
#include <cstdio>

#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace {

int power(int base, int exponent) {
  return exponent == 0 ? 1 : base * power(base, exponent - 1);
}

void printGlobalMeans(const Pyramid &pyramid) {
  for (size_t level = 0; level < pyramid.size(); level++) {
    long long sum = 0, n = 0;
    for (unsigned char voxel : pyramid[level]) {
      sum += voxel;
      n += voxel != 0;
    }
    printf("GlobalMean[%d]=%f\n", int(level), n ? double(sum) / n : 0);
  }
}

Pyramid emptyFeatures(const Pyramid &pyramid) {
  Pyramid features;
  for (size_t level = 1; level < pyramid.size(); level++)
    features.push_back(Volume<unsigned char>::like(pyramid[0]));
  return features;
}

// The volume with a margin on all sides that repeats its border.
Volume<short> withMargin(const Volume<unsigned char> &volume, int margin) {
  Volume<short> wide(volume.rows() + 2 * margin, volume.columns() + 2 * margin,
                     volume.slices() + 2 * margin);
  auto inside = [margin](int at, int n) { return std::clamp(at - margin, 0, n - 1); };
  for (int k = 0; k < wide.slices(); k++)
    for (int i = 0; i < wide.rows(); i++) {
      const unsigned char *row = volume[inside(k, volume.slices())][inside(i, volume.rows())];
      for (int j = 0; j < wide.columns(); j++) wide[k][i][j] = row[inside(j, volume.columns())];
    }
  return wide;
}

// With the window's sum S and n voxels q, the agreement is (n sum q q' - S^2) / (n sum q^2 - S^2),
// all in whole numbers; q' is the voxel opposite to q.
void reflectionDegree(const Volume<unsigned char> &volume, int radius, int spacing,
                      Volume<unsigned char> &feature) {
  const Volume<short> wide = withMargin(volume, radius * spacing);
  const int side = 2 * radius + 1, n = side * side * side, columns = volume.columns();
#pragma omp parallel for schedule(dynamic)
  for (int k = 0; k < volume.slices(); k++) {
    std::vector<int> sums(columns), squares(columns), products(columns);
    for (int i = 0; i < volume.rows(); i++) {
      for (auto *totals : {&sums, &squares, &products})
        std::fill(totals->begin(), totals->end(), 0);
      int *__restrict sum = sums.data(), *__restrict square = squares.data(),
                      *__restrict product = products.data();
      for (int w = 0; w < n; w++) {
        const int z = w / side / side * spacing, x = w / side % side * spacing,
                  y = w % side * spacing, last = 2 * radius * spacing;
        const short *q = &wide[k + z][i + x][y],
                    *opposite = &wide[k + last - z][i + last - x][last - y];
        for (int j = 0; j < columns; j++) {
          sum[j] += q[j];
          square[j] += q[j] * q[j];
          product[j] += q[j] * opposite[j];
        }
      }
      for (int j = 0; j < columns; j++) {
        if (sum[j] == 0) continue;
        const long long S = (long long)sum[j] * sum[j], spread = (long long)n * square[j] - S;
        const double degree = spread ? double((long long)n * product[j] - S) / spread : 1;
        feature[k][i][j] = 127 + 127 * degree;
      }
    }
  }
}

// The window's samples at the spacings of each feature volume, for the voxels of the slices 60 to
// 64. compare(window, coarser window) gives the feature.
template <class Compare>
Pyramid compareSpacings(const Pyramid &pyramid, const Ivector3d &radius, int step, bool mirrored,
                        Compare compare) {
  const Volume<unsigned char> &volume = pyramid[0];
  Pyramid features = emptyFeatures(pyramid);
  auto window = [&](int k, int i, int j, int spacing) {
    std::vector<unsigned char> samples;
    for (int m = -radius.z; m <= radius.z; m++)
      for (int g = -radius.x; g <= radius.x; g++)
        for (int h = -radius.y; h <= radius.y; h++)
          samples.push_back(volume[std::clamp(k + m * spacing, 0, volume.slices() - 1)]
                                  [std::clamp(i + g * spacing, 0, volume.rows() - 1)]
                                  [std::clamp(j + h * spacing, 0, volume.columns() - 1)]);
    return samples;
  };
  for (int k = 60; k <= 64 && k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        for (size_t level = 0; level < features.size(); level++) {
          const int spacing = power(step, level);
          features[level][k][i][j] = limitToVoxel<unsigned char>(compare(
              window(k, i, j, spacing), window(k, i, j, mirrored ? -spacing : spacing * step)));
        }
  return features;
}

// How much two windows in 32 grey levels tell of each other: the sum of their entropies over that
// of their pairs, less 1. Two windows of one level each are fully similar, but for the background.
double sharedInformation(const std::vector<unsigned char> &a, const std::vector<unsigned char> &b) {
  const int n = a.size();
  std::array<int, 32> countsA = {}, countsB = {};
  std::array<int, 32 * 32> countsPairs = {};
  for (int i = 0; i < n; i++) {
    countsA[a[i]]++;
    countsB[b[i]]++;
    countsPairs[a[i] * 32 + b[i]]++;
  }
  if (countsPairs[0] == n) return 0;
  if (countsPairs[a[0] * 32 + b[0]] == n) return 1;
  const double scale = 60000.0 / n;
  auto entropy = [&](const auto &counts) {
    double sum = 0;
    for (int count : counts) sum += plnp(count);
    return scale * sum - std::log(scale);
  };
  return (entropy(countsA) + entropy(countsB)) / entropy(countsPairs) - 1;
}

void reduceToGreyLevels(Pyramid &pyramid) {
  fputs("pre-compute plnp ... ", stdout);
  puts("completed!");
  for (auto &level : pyramid)
    for (unsigned char &voxel : level) voxel /= 8;
}

}  // namespace

Pyramid DownSampleImg(const Volume<unsigned char> &volume, int levels, Coarser how, int factor) {
  Pyramid pyramid;
  pyramid.push_back(volume.copy());
  for (int level = 1; level < levels; level++) {
    const int scale = power(factor, level);
    const Volume<unsigned char> &finer = pyramid.back();
    auto coarser = Volume<unsigned char>::like(volume);
    auto blockMean = [&](int k, int i, int j) {
      int sum = 0;
      for (int a = 0; a < factor; a++)
        for (int b = 0; b < factor; b++)
          for (int d = 0; d < factor; d++)
            sum += finer[factor * k + a][factor * i + b][factor * j + d];
      return sum / power(factor, 3);
    };
    for (int k = 0; k < volume.slices() / scale; k++)
      for (int i = 0; i < volume.rows() / scale; i++)
        for (int j = 0; j < volume.columns() / scale; j++)
          coarser[k][i][j] = how == Coarser::blockMeans ? blockMean(k, i, j)
                                                        : volume[scale * k][scale * i][scale * j];
    pyramid.push_back(std::move(coarser));
  }
  return pyramid;
}

void WriteInternalFeatures(const std::string &prefix, const Pyramid &features) {
  for (size_t n = 0; n < features.size(); n++)
    WriteImg(prefix + "_fea" + std::to_string(n), features[n]);
}

void InverseFeatures(const Pyramid &pyramid, int radius, int step) {
  printGlobalMeans(pyramid);
  puts("computing reflection degree ...");
  for (int k = 0; k < pyramid[0].slices(); k++) printf("k=%d\n", k);
  Pyramid features = emptyFeatures(pyramid);
  for (size_t level = 0; level < features.size(); level++)
    reflectionDegree(pyramid[0], radius, power(step, level), features[level]);
  WriteInternalFeatures("Img", features);
}

void InternalFeatures(const Pyramid &pyramid, int radius, int step) {
  printGlobalMeans(pyramid);
  auto correlation = [](const std::vector<unsigned char> &q, const std::vector<unsigned char> &r) {
    double sum = 0, products = 0, squaresQ = 0, squaresR = 0;
    for (size_t i = 0; i < q.size(); i++) sum += q[i] + r[i];
    const double mean = sum / (2 * q.size());
    for (size_t i = 0; i < q.size(); i++) {
      products += (q[i] - mean) * (r[i] - mean);
      squaresQ += (q[i] - mean) * (q[i] - mean);
      squaresR += (r[i] - mean) * (r[i] - mean);
    }
    const double size = std::sqrt(squaresQ * squaresR);
    return 127 + 127 * (size < 1e-5 ? 1 : products / size);
  };
  WriteInternalFeatures("Img",
                        compareSpacings(pyramid, {radius, radius, 0}, step, false, correlation));
}

void MutualInf_ReverseFeatures(Pyramid &pyramid, int radius, int step) {
  reduceToGreyLevels(pyramid);
  auto feature = [](const auto &window, const auto &mirrored) {
    return 250 * std::sqrt(sharedInformation(window, mirrored));
  };
  WriteInternalFeatures("Img",
                        compareSpacings(pyramid, {radius, radius, radius}, step, true, feature));
}

void MutualInf_SelfFeatures(Pyramid &pyramid, int radius, int step) {
  reduceToGreyLevels(pyramid);
  auto feature = [](const auto &window, const auto &coarser) {
    return 250 * sharedInformation(window, coarser);
  };
  WriteInternalFeatures("Img",
                        compareSpacings(pyramid, {radius, radius, radius}, step, false, feature));
}

float plnp(int count) {
  return count ? -(count / 60000.0) * std::log(count / 60000.0) : 0;
}
