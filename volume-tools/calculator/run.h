// One run of the calculator: its volumes, and the loop that most operations are made of.
#pragma once

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "lib/program/fail.h"
#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/calculator/options.h"

// What the builds differ in beside the arithmetic of their voxel type.
template <class T>
struct Build;
template <>
struct Build<float> {
  static constexpr char dataFormat = 'f';
  static constexpr float maxValue = 4294967296.0f;
  static constexpr bool hasFullUsage = true;
  static constexpr bool listsValues = true;        // when it clears the values near the maximum
  static constexpr bool flipsByHistogram = false;  // else by all voxels above 0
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
  Volume<float> difference;  // written in place of the output by the two difference operations
};

// Scripts know some failures of the calculator by this status.
[[noreturn]] inline void failWithStatus255(const char *message) {
  fflush(stdout);
  fprintf(stderr, "%s\n", message);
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

// Sets every output voxel to rule(first, second). Only operations that change the slices' sides
// have other rows than the input; a slice count left over from another option can make the output
// shorter or longer.
template <class T, class Rule>
void combine(Run<T> &run, Rule rule) {
  const size_t shared = std::min(run.first.size(), run.output.size());
  const T *first = run.first.data(), *second = run.second.data();
  T *output = run.output.data();
  for (size_t p = 0; p < shared; p++) output[p] = rule(first[p], second[p]);
}

// Moves the slices' content by these rows and columns; what leaves the output is dropped.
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
