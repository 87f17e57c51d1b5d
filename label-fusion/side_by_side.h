// Computes sums over many vectors of the same length at once. This is faster than one sum at a
// time, where every addition must wait for the previous one. The terms of each sum are added in
// their normal order.
#pragma once

#include <algorithm>
#include <vector>

template <class T>
class SideBySide {
 public:
  static constexpr int atOnce = 128 / sizeof(T);  // size of a group: fills four wide registers

  SideBySide(int length, int count) : length_(length), values_(size_t(roundedUp(count)) * length) {}

  void set(int number, const T *vector) {
    T *value = &values_[size_t(number / atOnce * atOnce) * length_ + number % atOnce];
    for (int i = 0; i < length_; i++) value[i * atOnce] = vector[i];
  }

  int length() const { return length_; }
  // The values of a group of vectors: the first value of every vector, then all second values, and
  // so on.
  const T *group(int first) const { return &values_[size_t(first) * length_]; }

  static int roundedUp(int count) { return (count + atOnce - 1) / atOnce * atOnce; }

 private:
  int length_;
  std::vector<T> values_;
};

// For each of the vectors first ... end - 1, compute its inner product with `other`, or the sum of
// the squared differences between the two. `first` must be the first vector of a group. `sums`
// needs room for whole groups.
void sumProducts(const SideBySide<float> &vectors, const float *other, int first, int end,
                 float *sums);
void sumProducts(const SideBySide<double> &vectors, const double *other, int first, int end,
                 double *sums);
void sumSquaredDifferences(const SideBySide<float> &vectors, const float *other, int first, int end,
                           float *sums);
