/*
 * Computes per-voxel features that tell how similar a window is to its mirror image or to a
 * coarser sampling of the same place. The public functions each supply a comparison to
 * compareSpacings, which gathers the windows, and pass the resulting pyramid to
 * WriteInternalFeatures. The mutual information variants must first reduce the grey levels,
 * because sharedInformation uses voxel values as indices into histograms of 32 bins. This
 * reduction changes the caller's pyramid.
 */
#include "toolkit/registration/internal_structure.h"

#include <array>
#include <cmath>
#include <cstdio>

#include "lib/volume/voxel_value.h"

namespace {

// -p ln p for p = count / 60000.
float plnp(int count) {
  // The test for 0 supplies the limit of p ln p; the formula itself would give 0 times infinity,
  // which is not a number.
  return count ? -(count / 60000.0) * std::log(count / 60000.0) : 0;
}

// Computes one feature per level for each voxel of slices 60 to 64. To do so, compares the
// window around the voxel, sampled at the spacing of the level, with a second window: either the
// mirror image of the first, or the window at the next coarser spacing.
template <class Compare>
Pyramid compareSpacings(const Pyramid &pyramid, const Ivector3d &radius, int step, bool mirrored,
                        Compare compare) {
  // All levels sample the finest volume. Coarser levels differ just in the distance between
  // samples.
  const Volume<unsigned char> &volume = pyramid[0];
  Pyramid features = emptyFeatures(pyramid);
  // Collects samples in a fixed order, so equal indices in two windows belong to the same offset,
  // or to opposite offsets if the spacing is negated. Clamping repeats border voxels, which keeps
  // all windows at the same length.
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
  // A volume of 60 slices or fewer skips this loop, and its features stay empty.
  for (int k = 60; k <= 64 && k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        for (size_t level = 0; level < features.size(); level++) {
          // With a step of 2, levels 0, 1 and 2 use the spacings 1, 2 and 4, and are compared with
          // 2, 4 and 8 unless mirrored.
          const int spacing = power(step, level);
          features[level][k][i][j] = limitToVoxel<unsigned char>(compare(
              window(k, i, j, spacing), window(k, i, j, mirrored ? -spacing : spacing * step)));
        }
  return features;
}

// Normalised mutual information of two windows with 32 grey levels, from 0 to 1: (H(a) + H(b)) /
// H(a, b) - 1. Two constant windows give 1, but two windows of background give 0.
double sharedInformation(const std::vector<unsigned char> &a, const std::vector<unsigned char> &b) {
  const int n = a.size();
  std::array<int, 32> countsA = {}, countsB = {};
  std::array<int, 32 * 32> countsPairs = {};
  for (int i = 0; i < n; i++) {
    countsA[a[i]]++;
    countsB[b[i]]++;
    // Joint histogram, with the level of `a` as the row: the pair (3, 5) is counted at 3 * 32 + 5
    // = 101.
    countsPairs[a[i] * 32 + b[i]]++;
  }
  // This test must come before the next one, which would also accept windows of pure background
  // and return 1.
  if (countsPairs[0] == n) return 0;
  // If all pairs are equal, the three entropies are 0 and the quotient below would be 0 / 0.
  if (countsPairs[a[0] * 32 + b[0]] == n) return 1;
  // plnp divides by 60000 instead of n. Multiplying the sum by 60000 / n and subtracting the
  // logarithm of this scale gives the true entropy, provided that the counts add up to n. For n =
  // 2 and the counts 1 and 1: 11.002 - 10.309 = 0.693, which is ln 2.
  const double scale = 60000.0 / n;
  auto entropy = [&](const auto &counts) {
    double sum = 0;
    for (int count : counts) sum += plnp(count);
    return scale * sum - std::log(scale);
  };
  // Identical windows have a joint entropy equal to each single one, which gives 2 - 1 = 1; for
  // independent windows the joint entropy is the sum, which gives 0.
  return (entropy(countsA) + entropy(countsB)) / entropy(countsPairs) - 1;
}

// Maps 0 to 255 onto 0 to 31 in place. A second call on the same pyramid would reduce it again,
// from 31 to 3.
void reduceToGreyLevels(Pyramid &pyramid) {
  fputs("pre-compute plnp ... ", stdout);
  puts("completed!");
  for (auto &level : pyramid)
    for (unsigned char &voxel : level) voxel /= 8;
}

}  // namespace

void InternalFeatures(const Pyramid &pyramid, int radius, int step) {
  printGlobalMeans(pyramid);
  // Uses one mean for both windows, so a difference in brightness lowers the result. For {10, 20}
  // and {20, 30} the mean is 20, the products cancel to 0 and the feature is 127, although the
  // windows have the same shape.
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
    // Maps -1 to 1 onto 0 to 254. If a window does not deviate from the common mean, the division
    // is avoided and the pair counts as fully correlated.
    return 127 + 127 * (size < 1e-5 ? 1 : products / size);
  };
  WriteInternalFeatures("Img",
                        compareSpacings(pyramid, {radius, radius, 0}, step, false, correlation));
}

void MutualInf_ReverseFeatures(Pyramid &pyramid, int radius, int step) {
  reduceToGreyLevels(pyramid);
  // The square root spreads out low values: shared information of 0.25 gives 125 here, but 62.5 in
  // MutualInf_SelfFeatures.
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
