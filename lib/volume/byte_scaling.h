// Scales values of other types to bytes.
#pragma once

#include <algorithm>
#include <cstdio>
#include <limits>

#include "lib/program/fail.h"

// Special values for `minmode` and `maxmode`: search for the extreme, or (maxmode only) keep the
// low bytes instead of scaling.
constexpr int searchExtreme = 1, keepLowBytes = -1;

template <class T>
T largestOf(const T *values, size_t n, T start) {
  return n ? std::max(start, *std::max_element(values, values + n)) : start;
}
template <class T>
T smallestOf(const T *values, size_t n, T start) {
  return n ? std::min(start, *std::min_element(values, values + n)) : start;
}

// Maps `min` to 0 and `max` to 255; values outside this range are clamped. `rounding` is added
// before the fraction is cut off. If the extremes are integers, `min` is subtracted before the
// conversion to float.
template <class T, class Extreme>
void scaleToBytes(const T *values, unsigned char *bytes, size_t n, Extreme max, Extreme min,
                  float rounding = 0.5f) {
  const float factor = 255 / float(max - min);
  for (size_t i = 0; i < n; i++) {
    const float x = float(values[i] - min) * factor;
    bytes[i] = x > 255 ? 255 : x > 0 ? static_cast<unsigned char>(x + rounding) : 0;
  }
}

// The same, but finds and prints the extremes that are given as searchExtreme.
template <class T>
void fitToBytes(const T *values, unsigned char *bytes, size_t n, int maxmode, int minmode,
                float rounding = 0.5f) {
  using Limits = std::numeric_limits<T>;
  long long max = maxmode, min = minmode;
  if (maxmode == searchExtreme) {
    max = largestOf(values, n, Limits::min());
    printf("Scaling image according to the maximum intensity: %lld\n", max);
  }
  if (minmode == searchExtreme) {
    min = smallestOf(values, n, Limits::max());
    printf("Scaling image according to the minimum intensity: %lld\n", min);
  }
  if (max == min || (maxmode == searchExtreme && max < min))
    fail("the intensities cannot be scaled: their minimum is %lld, their maximum %lld", min, max);
  scaleToBytes(values, bytes, n, max, min, rounding);
}

template <class T>
void fitOrKeepLowBytes(const T *values, unsigned char *bytes, size_t n, int maxmode, int minmode) {
  if (maxmode != keepLowBytes) {
    fitToBytes(values, bytes, n, maxmode, minmode);
    return;
  }
  puts("Truncating to one byte at 255.");
  std::copy(values, values + n, bytes);
}
