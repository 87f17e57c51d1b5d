// The data of one run of the calculator, and helper functions for its operations.
#pragma once

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "lib/program/fail.h"
#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/calculator/options.h"

// Differences between the three programs, apart from the voxel type and its arithmetic.
template <class T>
struct Build;
template <>
struct Build<float> {
  static constexpr char dataFormat = 'f';
  static constexpr float maxValue = 4294967296.0f;
  static constexpr bool hasFullUsage = true;
  static constexpr bool listsValues = true;        // option -0 prints all voxels
  static constexpr bool flipsByHistogram = false;  // -F 5 uses a percentile as threshold, not 0
};
template <>
struct Build<short> {
  static constexpr char dataFormat = 's';
  static constexpr short maxValue = 32767;
  static constexpr bool hasFullUsage = true;
  static constexpr bool listsValues = true;
  static constexpr bool flipsByHistogram = true;
};
template <>
struct Build<unsigned char> {
  static constexpr char dataFormat = 'b';
  static constexpr unsigned char maxValue = 255;
  static constexpr bool hasFullUsage = false;
  static constexpr bool listsValues = false;
  static constexpr bool flipsByHistogram = true;
};

template <class T>
struct Run {
  Settings settings;
  Volume<T> first, second, output;
  Volume<float> difference;  // if it has voxels, it is written instead of `output`
};

// Some failures end the program with status 255, because scripts rely on it.
[[noreturn]] inline void failWithStatus255(const char *message) {
  warn("%s", message);
  exit(255);
}

template <class T>
Volume<T> allocateVolume(long long rows, long long columns, long long slices) {
  const bool possible = std::max({rows, columns, slices}) <= INT_MAX;
  Volume<T> volume = possible ? Volume<T>::tryMake(rows, columns, slices) : Volume<T>();
  if (volume.size() == 0 && rows && columns && slices)
    failWithStatus255("memory allocation casted error");
  return volume;
}

// Sets the output voxels to rule(first, second). Input and output have the same rows and columns,
// but an earlier option may have changed the number of output slices. Slices that the input does
// not have are left unchanged.
template <class T, class Rule>
void combine(Run<T> &run, Rule rule) {
  const size_t shared = std::min(run.first.size(), run.output.size());
  const T *first = run.first.data(), *second = run.second.data();
  T *output = run.output.data();
  for (size_t p = 0; p < shared; p++) output[p] = rule(first[p], second[p]);
}

// Copies the slices, shifted by this many rows and columns. Voxels shifted out of the output are
// dropped.
template <class T>
void copyMoved(const Volume<T> &from, Volume<T> &to, long long rows, long long columns) {
  const int firstColumn = std::max(0LL, -columns);
  const int endColumn = std::min<long long>(from.columns(), to.columns() - columns);
  for (int k = 0; k < std::min(from.slices(), to.slices()); k++)
    for (int i = 0; i < from.rows(); i++)
      if (i + rows >= 0 && i + rows < to.rows() && firstColumn < endColumn)
        std::copy(from[k][i] + firstColumn, from[k][i] + endColumn,
                  to[k][i + rows] + firstColumn + columns);
}
