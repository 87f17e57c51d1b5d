// Converts computed numbers to voxels. A plain cast is undefined outside the type's range, so use
// one of these two functions. If T is a floating-point type, both only convert the number to it.
#pragma once

#include <cmath>
#include <limits>
#include <string>
#include <type_traits>

#include "lib/program/fail.h"

// A usage line for programs that are built for several voxel types.
template <class T>
std::string expectedVoxels() {
  return std::string("\n\tVoxels must be ") +
         (sizeof(T) == 1          ? "bytes"
          : sizeof(T) == 2        ? "signed 16-bit integers"
          : std::is_integral_v<T> ? "32-bit integers"
                                  : "32-bit floats") +
         ".";
}

// Truncates towards zero. Numbers outside the type's range wrap around; NaN and numbers beyond 64
// bits give 0.
template <class T>
T truncateToVoxel(double value) {
  if constexpr (std::is_floating_point_v<T>) {
    return T(value);
  } else {
    constexpr double beyond = 9223372036854775808.0;
    return std::fabs(value) < beyond ? T((long long)value) : T(0);
  }
}

// Truncates towards zero and clamps to the type's range. NaN gives 0.
template <class T>
T limitToVoxel(double value) {
  if constexpr (std::is_floating_point_v<T>) {
    return T(value);
  } else {
    static_assert(sizeof(T) <= 4, "the limits must be exact as double");
    if (std::isnan(value)) return 0;
    if (value <= std::numeric_limits<T>::min()) return std::numeric_limits<T>::min();
    if (value >= std::numeric_limits<T>::max()) return std::numeric_limits<T>::max();
    return T(value);
  }
}

// For options that set voxels: warns if the voxel type cannot hold the number. Only its low bits
// are then used.
template <class T>
void warnIfWrapped(char option, int number) {
  if (T(number) != number)
    warn("option -%c: %d is outside the range, so %d is used instead", option, number,
         int(T(number)));
}
