// Operations that combine the two inputs voxel by voxel.
#pragma once

#include <cmath>

#include "lib/volume/volume_files.h"
#include "volume-tools/calculator/run.h"

template <class T>
void takeMaximum(Run<T> &run) {
  combine(run, [](T a, T b) { return a > b ? a : b; });
}

template <class T>
void replaceByPositive(Run<T> &run) {
  combine(run, [](T a, T b) { return b > 0 ? b : a; });
}

template <class T>
void keepWherePositive(Run<T> &run) {
  combine(run, [](T a, T b) { return b > 0 ? a : T(0); });
}

template <class T>
void fillZeros(Run<T> &run) {
  combine(run, [](T a, T b) { return a == 0 && b > 0 ? b : a; });
}

// Takes the mean of the two voxels, or the other voxel if one of them is 0.
template <class T>
void merge(Run<T> &run) {
  combine(run, [](T a, T b) {
    const auto sum = a + b;
    return T(a * b == 0 ? sum : sum / 2);
  });
}

template <class T>
void maskFirst(Run<T> &run) {
  const bool keepsOutside = run.settings.maskMode == -1;
  combine(run, [=](T a, T b) {
    const bool masked = a > 0 && b > 0;
    return masked == keepsOutside ? T(0) : a;
  });
}

template <class T>
void maskOneValue(Run<T> &run) {
  const int from = run.settings.valueToMask, to = run.settings.maskedValue;
  warnIfWrapped<T>('M', to);
  combine(run, [=](T a, T b) { return a == from && b > 0 ? T(to) : a; });
}

// Reads the second input again, as floats: a bias field consists of floats, whatever the voxel type
// of the first input.
template <class T>
void correctBias(Run<T> &run) {
  const Volume<T> &first = run.first;
  const auto bias =
      ReadImg<float>(run.settings.partner, first.rows(), first.columns(), first.slices());
  const size_t shared = std::min(first.size(), run.output.size());
  std::transform(
      first.begin(), first.begin() + shared, bias.begin(), run.output.begin(),
      [](T voxel, float factor) { return truncateToVoxel<T>(std::trunc(factor * float(voxel))); });
}

// Computes a difference as floats. The result always has the size of the inputs, even if another
// size was chosen for the output.
template <class T, class Rule>
void writeDifference(Run<T> &run, Rule rule) {
  const Volume<T> &first = run.first;
  run.difference = allocateVolume<float>(first.rows(), first.columns(), first.slices());
  std::transform(first.begin(), first.end(), run.second.begin(), run.difference.begin(), rule);
}

template <class T>
void scaledDifference(Run<T> &run) {
  const float scale = run.settings.differenceScale;
  writeDifference(run, [=](T a, T b) { return a == 0 ? 0 : float(a - b) * scale; });
}

// Computes the difference as a percentage of the second input, per year between the scans.
template <class T>
void relativeDifference(Run<T> &run) {
  const double ageDifference = run.settings.ageDifference;
  writeDifference(run, [=](T a, T b) {
    return a == 0 || b == 0 ? 0 : float(double(a - b) / b * 100.0 / ageDifference);
  });
  // Prints both inputs at a voxel near the centre of a typical head, as a quick check. The result
  // printed with them belongs to another voxel.
  constexpr int slice = 87, row = 148, column = 120, element = 1545120;
  if (run.first.contains(slice, row, column) && run.difference.size() > element)
    printf("org[z][138][90] = %d,sub[2][138][90] = %d,floatOutput=%f\n",
           truncateToVoxel<int>(run.first[slice][row][column]),
           truncateToVoxel<int>(run.second[slice][row][column]), run.difference.data()[element]);
}
