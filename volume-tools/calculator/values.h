// Operations that change the intensities of the first input, voxel by voxel.
#pragma once

#include <cmath>
#include <cstdlib>
#include <vector>

#include "volume-tools/calculator/run.h"

// combine reads the second input even for rules that ignore it, so that volume must cover the
// shared voxels too.
template <class T>
void copyFirst(Run<T> &run) {
  combine(run, [](T voxel, T) { return voxel; });
}

template <class T>
void threshold(Run<T> &run) {
  const Settings &s = run.settings;
  // A negative replacement means that the voxel keeps its value, so only the others can wrap.
  for (int value : {s.lowerValue, s.middleValue, s.higherValue})
    if (value >= 0) warnIfWrapped<T>('T', value);
  combine(run, [&](T voxel, T) {
    // Every comparison with NaN is false, so without this test it would silently get the higher
    // value.
    if (std::isnan(float(voxel))) {
      warn("%s: contains NaN, which is neither below nor above a threshold", s.original.c_str());
      failWithStatus255("Error in parsing threshold,exist");
    }
    // Both limits are inclusive: with limits 10 and 50, voxel 10 gets the lower value, 50 the
    // middle one and 51 the higher one.
    const int value = voxel <= s.lowThreshold    ? s.lowerValue
                      : voxel <= s.highThreshold ? s.middleValue
                                                 : s.higherValue;
    return value < 0 ? voxel : T(value);
  });
}

template <class T>
void subtractAbove(Run<T> &run) {
  const long long subtrahend = run.settings.subtrahend;
  // Smaller voxels are kept, not set to 0: with 100, a voxel of 99 stays 99 while 100 becomes 0.
  combine(run, [=](T voxel, T) { return voxel >= subtrahend ? T(voxel - subtrahend) : voxel; });
}

template <class T>
void reverseIntensity(Run<T> &run) {
  combine(run, [](T voxel, T) { return T(Build<T>::maxValue - voxel); });
}

template <class T>
void keepLabels(Run<T> &run) {
  const std::vector<int> &labels = run.settings.labels;
  combine(run, [&](T voxel, T) {
    // An empty list matches nothing, so the output is cleared.
    const bool listed =
        std::any_of(labels.begin(), labels.end(), [=](int label) { return voxel == label; });
    return listed ? voxel : T(0);
  });
}

template <class T>
void deleteLabel(Run<T> &run) {
  const int label = run.settings.deletedLabel;
  combine(run, [=](T voxel, T) { return voxel == label ? T(0) : voxel; });
}

template <class T>
void printMeanUnderMask(Run<T> &run) {
  double sum = 0;
  long long count = 0;
  // Advances with every voxel of the first input, whether or not the mask matches.
  const T *mask = run.second.begin();
  for (T voxel : run.first)
    if (*mask++ == run.settings.maskedValue) {
      sum += voxel;
      count++;
    }
  if (run.settings.verbose) printf("%lld ", count);
  printf("%f\n", float(sum / count));
  copyFirst(run);
}

template <class T>
void clearNearMaximum(Run<T> &run) {
  float maximum = 0;
  for (T voxel : run.first) {
    if (Build<T>::listsValues) printf(" %f", double(voxel));
    if (voxel > maximum) maximum = voxel;
  }
  if (Build<T>::listsValues) printf("fmax = %f\n", maximum);
  // The distance is absolute and includes 100: with maximum 900, 800 is cleared and 799 kept.
  combine(run, [=](T voxel, T) { return maximum - voxel <= 100.000001 ? T(0) : voxel; });
}

// Histogram equalisation: spreads the values 1 ... 255 evenly over all levels. Voxels with the same
// value get random levels within the range of this value. The random generator is never seeded, so
// results are reproducible. Values outside 0 to 255 are kept.
template <class T>
void equalise(Run<T> &run) {
  constexpr int levels = 256;
  printf("MAXGRAY = %d\n", levels);
  // Also false for NaN, and keeps the array indices below in range.
  const auto counts = [](T voxel) { return voxel >= 0 && voxel < levels; };
  long long histogram[levels] = {}, nonZero = 0;
  for (T voxel : run.first)
    if (counts(voxel)) {
      histogram[int(voxel)]++;
      nonZero += voxel != 0;
    }
  // Background is left out of the distribution, so 0 stays 0.
  histogram[0] = 0;

  const long long average = nonZero / levels;
  int left[levels], width[levels];
  long long sum = 0;
  int level = 0;
  for (int z = 0; z < levels; z++) {
    left[z] = level;
    sum += histogram[z];
    // With an average of 10, a value occurring 35 times advances three levels and leaves 5 for the
    // next value. Its width is 4, as both end levels count. The level limit ends the loop even if
    // the average is 0.
    while (sum > average && level < levels) {
      sum -= average;
      level++;
    }
    width[z] = level - left[z] + 1;
  }
  combine(run, [&](T voxel, T) {
    if (!counts(voxel)) return voxel;
    const int z = int(voxel);
    // Scales 15 random bits to 0 ... width - 1, so width 4 adds 0 to 3.
    return T(width[z] == 1 ? left[z] : left[z] + (rand() & 32767) * width[z] / 32768);
  });
}

template <class T>
void scaleIntensity(Run<T> &run) {
  const float scale = run.settings.intensityScale;
  combine(run, [=](T voxel, T) { return truncateToVoxel<T>(scale * voxel); });
}
