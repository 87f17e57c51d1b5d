// Computes sums over the patches of 16 neighbouring voxels at once. The terms of each sum are added
// in the same order as for a single patch.
#pragma once

constexpr int laneCount = 16;

class LaneSums {
 public:
  void addSquaredDifferences(const float *a, const float *b) {
#pragma GCC unroll 4
    for (int n = 0; n < 4; n++) {
      const Four difference = four(a, n) - four(b, n);
      sums_[n] += difference * difference;
    }
  }
  // The same for a and (b - mean) / deviation.
  void addSquaredDifferences(const float *a, const float *b, const float *means,
                             const float *deviations) {
#pragma GCC unroll 4
    for (int n = 0; n < 4; n++) {
      const Four difference = four(a, n) - (four(b, n) - four(means, n)) / four(deviations, n);
      sums_[n] += difference * difference;
    }
  }
  // Stores each sum divided by n.
  void storeMeans(int n, float *means) const {
    for (int i = 0; i < laneCount; i++) means[i] = sums_[i / 4][i % 4] / n;
  }

 private:
  typedef float Four __attribute__((vector_size(16), aligned(4), may_alias));
  static Four four(const float *values, int n) {
    return reinterpret_cast<const Four *>(values)[n];
  }

  Four sums_[4] = {};
};
