// Sums over many vectors of one length at a time. Each is added up in its own order, as if alone;
// but no addition waits for the one before.
#pragma once

#include <algorithm>
#include <vector>

template <class T>
class SideBySide {
 public:
  static constexpr int atOnce = 128 / sizeof(T);  // four wide registers

  SideBySide(int length, int count) : length_(length), values_(size_t(roundedUp(count)) * length) {}

  void set(int number, const T *vector) {
    T *value = &values_[size_t(number / atOnce * atOnce) * length_ + number % atOnce];
    for (int i = 0; i < length_; i++) value[i * atOnce] = vector[i];
  }

  int length() const { return length_; }
  // The first values of a group of vectors, behind them the second ones, and so on.
  const T *group(int first) const { return &values_[size_t(first) * length_]; }

  static int roundedUp(int count) { return (count + atOnce - 1) / atOnce * atOnce; }

 private:
  int length_;
  std::vector<T> values_;
};

// One sum for each of the vectors from `first` to `end`. `first` begins a group, and the last group
// is written whole.
void sumProducts(const SideBySide<float> &vectors, const float *other, int first, int end,
                 float *sums);
void sumProducts(const SideBySide<double> &vectors, const double *other, int first, int end,
                 double *sums);
void sumSquaredDifferences(const SideBySide<float> &vectors, const float *other, int first, int end,
                           float *sums);
