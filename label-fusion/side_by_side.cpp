/*
 * Runs one loop, sumUp, for all three public sums; each passes a lambda that adds a single term to
 * a register of partial sums. The vectors of a group advance together, position by position, so
 * the values must lie in the order that SideBySide::set gives them.
 */
#include "label-fusion/side_by_side.h"

#include "lib/numeric/wide_registers.h"

namespace {

template <class T, class Add>
inline __attribute__((always_inline)) void sumUp(const SideBySide<T> &vectors, const T *other,
                                                 int first, int end, T *sums, Add add) {
  // The reduced alignment is needed because `sums` may be aligned for T only, and may_alias
  // permits access to plain T values through this type.
  typedef T Wide __attribute__((vector_size(32), aligned(sizeof(T)), may_alias));
  for (; first < end; first += vectors.atOnce, sums += vectors.atOnce) {
    const Wide *values = reinterpret_cast<const Wide *>(vectors.group(first));
    Wide parts[4] = {};
    for (int i = 0; i < vectors.length(); i++, values += 4) {
#pragma GCC unroll 4
      for (int k = 0; k < 4; k++) add(parts[k], values[k], other[i]);
    }
    // Writes the whole group even if `end` lies inside it: for floats, first = 0 and end = 33 fill
    // 64 sums.
    for (int k = 0; k < 4; k++) reinterpret_cast<Wide *>(sums)[k] = parts[k];
  }
}

}  // namespace

FOR_WIDE_REGISTERS void sumProducts(const SideBySide<float> &vectors, const float *other, int first,
                                    int end, float *sums) {
  sumUp(vectors, other, first, end, sums,
        [](auto &sum, const auto &value, float o) { sum += value * o; });
}

FOR_WIDE_REGISTERS void sumProducts(const SideBySide<double> &vectors, const double *other,
                                    int first, int end, double *sums) {
  sumUp(vectors, other, first, end, sums,
        [](auto &sum, const auto &value, double o) { sum += value * o; });
}

FOR_WIDE_REGISTERS void sumSquaredDifferences(const SideBySide<float> &vectors, const float *other,
                                              int first, int end, float *sums) {
  sumUp(vectors, other, first, end, sums, [](auto &sum, const auto &value, float o) {
    const auto difference = value - o;
    sum += difference * difference;
  });
}
