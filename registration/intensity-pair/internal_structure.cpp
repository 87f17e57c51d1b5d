/*
 * Correlates the surroundings of each voxel with their own point reflection and stores the result
 * as bytes. InverseFeatures controls the work: it logs the mean of each pyramid level, creates the
 * output volumes, fills them through reflectionDegree and writes them. Each feature is computed
 * from level 0 with a wider sample spacing, so the coarser levels affect only the log and the
 * number of features. DownSampleImg builds a pyramid of the required form, in which all levels
 * have the same storage size.
 */
#include "registration/intensity-pair/internal_structure.h"

#include <cstdio>

#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace {

// The volume with a margin on all sides, filled with the values of the nearest border voxels.
Volume<short> withMargin(const Volume<unsigned char> &volume, int margin) {
  Volume<short> wide(volume.rows() + 2 * margin, volume.columns() + 2 * margin,
                     volume.slices() + 2 * margin);
  // Maps an index of the wide volume to the nearest valid one of the original. With a margin of 2
  // and n = 10, index 0 gives 0, 5 gives 3 and 13 gives 9.
  auto inside = [margin](int at, int n) { return std::clamp(at - margin, 0, n - 1); };
  for (int k = 0; k < wide.slices(); k++)
    for (int i = 0; i < wide.rows(); i++) {
      const unsigned char *row = volume[inside(k, volume.slices())][inside(i, volume.rows())];
      for (int j = 0; j < wide.columns(); j++) wide[k][i][j] = row[inside(j, volume.columns())];
    }
  return wide;
}

// Computes the correlation between a window and its mirror image for each voxel. With n voxels q in
// the window and their sum S, it is (n sum(q q') - S^2) / (n sum(q^2) - S^2), where q' is the voxel
// opposite q. Numerator and denominator are integers.
void reflectionDegree(const Volume<unsigned char> &volume, int radius, int spacing,
                      Volume<unsigned char> &feature) {
  // No sample is farther from its voxel than radius * spacing, so with this margin the loops below
  // need no test for the border.
  const Volume<short> wide = withMargin(volume, radius * spacing);
  const int side = 2 * radius + 1, n = side * side * side, columns = volume.columns();
#pragma omp parallel for schedule(dynamic)
  for (int k = 0; k < volume.slices(); k++) {
    // The totals are declared inside the parallel loop, so each slice has its own and threads do
    // not share them.
    std::vector<int> sums(columns), squares(columns), products(columns);
    for (int i = 0; i < volume.rows(); i++) {
      for (auto *totals : {&sums, &squares, &products})
        std::fill(totals->begin(), totals->end(), 0);
      // __restrict promises that the three arrays do not overlap, which lets the compiler
      // vectorise the loop over j.
      int *__restrict sum = sums.data(), *__restrict square = squares.data(),
                      *__restrict product = products.data();
      // The window is the outer loop and the row the inner one, so each step adds one sample
      // position for a whole row. The number w holds the position in base side: with side 5, w =
      // 38 gives 1, 2 and 3, each times the spacing.
      for (int w = 0; w < n; w++) {
        const int z = w / side / side * spacing, x = w / side % side * spacing,
                  y = w % side * spacing, last = 2 * radius * spacing;
        // The margin and the start of the window at -radius * spacing cancel out, so k + z needs
        // no further shift. Counting back from last gives the sample on the other side of the
        // centre.
        const short *q = &wide[k + z][i + x][y],
                    *opposite = &wide[k + last - z][i + last - x][last - y];
        for (int j = 0; j < columns; j++) {
          sum[j] += q[j];
          // The int totals suffice up to a radius of 15: 31^3 * 255^2 is 1937159775, still below
          // the largest int.
          square[j] += q[j] * q[j];
          product[j] += q[j] * opposite[j];
        }
      }
      for (int j = 0; j < columns; j++) {
        // A window of zeros keeps the value that the feature volume was created with.
        if (sum[j] == 0) continue;
        const long long S = (long long)sum[j] * sum[j], spread = (long long)n * square[j] - S;
        // The spread is 0 if all samples are equal. Such a window is its own mirror image, so it
        // counts as fully symmetric. The products are 64 bits wide because n * square[j] can
        // exceed an int.
        const double degree = spread ? double((long long)n * product[j] - S) / spread : 1;
        feature[k][i][j] = 127 + 127 * degree;
      }
    }
  }
}

}  // namespace

int power(int base, int exponent) {
  // The exponent must not be negative, or the recursion would not reach 0.
  return exponent == 0 ? 1 : base * power(base, exponent - 1);
}

void printGlobalMeans(const Pyramid &pyramid) {
  for (size_t level = 0; level < pyramid.size(); level++) {
    // Only voxels above 0 are counted. Coarser levels fill just a corner of their volume, and the
    // empty rest would otherwise lower their mean.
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

Pyramid DownSampleImg(const Volume<unsigned char> &volume, int levels, Coarser how, int factor) {
  Pyramid pyramid;
  pyramid.push_back(volume.copy());
  for (int level = 1; level < levels; level++) {
    const int scale = power(factor, level);
    // The reference points into the vector and would dangle once push_back reallocates. The new
    // level is therefore built separately and appended when finished.
    const Volume<unsigned char> &finer = pyramid.back();
    auto coarser = Volume<unsigned char>::like(volume);
    auto blockMean = [&](int k, int i, int j) {
      int sum = 0;
      for (int a = 0; a < factor; a++)
        for (int b = 0; b < factor; b++)
          for (int d = 0; d < factor; d++)
            sum += finer[factor * k + a][factor * i + b][factor * j + d];
      // The integer division rounds down: with factor 2, a sum of 100 over 8 voxels gives 12.
      return sum / power(factor, 3);
    };
    // Only whole blocks are covered: 100 slices at scale 8 give 12. Block means are taken from the
    // previous level, while the other method picks voxels straight from the original volume.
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
