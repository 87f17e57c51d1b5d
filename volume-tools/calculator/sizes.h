// The size of the output, and the operations that change it.
#pragma once

#include <cmath>

#include "volume-tools/calculator/run.h"

// Number of rows and columns cut off before the first row and column of the output.
inline long long rowsCutBefore(const Settings &s) {
  // The offset moves the window towards the first row: cutting 10 rows with offset 2 removes 10 /
  // 2 - 2 = 3 rows before the window and 7 after it.
  return s.cutRows / 2 - (long long)s.cutRowOffset;
}
inline long long columnsCutBefore(const Settings &s) {
  return s.cutColumns / 2 - (long long)s.cutColumnOffset;
}

inline void checkCut(const Settings &s) {
  if (s.cutRows < 0 || s.cutColumns < 0) fail(" cutting value must greater than zero!!");
  if (rowsCutBefore(s) < 0 || columnsCutBefore(s) < 0)
    fail(" cutting and offset value not matching");
  // Cutting more before the window than in total would make it reach past the end of the input. At
  // least one row and one column must remain.
  if (rowsCutBefore(s) > s.cutRows || columnsCutBefore(s) > s.cutColumns || s.cutRows >= s.rows ||
      s.cutColumns >= s.columns)
    fail("option -c: the window does not fit into slices of %d x %d voxels", s.rows, s.columns);
}

// Allocates the output, filled with zeros. If an option has set the number of slices, the first
// slices of the input are copied into it.
template <class T>
void makeOutput(Run<T> &run) {
  const Settings &s = run.settings;
  // Wide integers keep the sums with the padding from overflowing, so allocateVolume can reject
  // sizes above INT_MAX.
  long long rows = s.rows, columns = s.columns;
  const int slices = s.sliceCount >= 1 ? s.sliceCount : s.slices;
  if (s.operation == Operation::pad) {
    printf(" padding image volume x,y for %d,%d more\n", s.padRows, s.padColumns);
    if (s.padRows < 0 || s.padColumns < 0) fail(" padding value must greater than zero!!");
    rows += s.padRows;
    columns += s.padColumns;
  }
  if (s.operation == Operation::cut) {
    printf(" cutting image volume x,y for (%d,%d) less,with offset of (%d,%d)\n", s.cutRows,
           s.cutColumns, s.cutRowOffset, s.cutColumnOffset);
    checkCut(s);
    rows -= s.cutRows;
    columns -= s.cutColumns;
  }
  if (s.verbose) printf("output image para oxs=%lld,oys=%lld, ozs=%d\n", rows, columns, slices);
  run.output = allocateVolume<T>(rows, columns, slices);
  if (s.sliceCount >= 1) copyMoved(run.first, run.output, 0, 0);
}

template <class T>
void clear(Run<T> &run) {
  std::fill(run.output.begin(), run.output.end(), T(0));
}

template <class T>
void pickSlices(Run<T> &run) {
  const Settings &s = run.settings;
  int count = s.sliceCount, high = s.pickHigh;
  // Here the count is worked out again from the real number of slices, and the output is replaced
  // to match. With 10 slices, low 1 and step 4, ceil(9 / 4) = 3 slices are picked: 1, 5 and 9.
  if (high >= s.slices) {
    high = s.slices;
    const float slices = float(s.slices - s.pickLow);
    count = int(std::ceil(slices / float(s.pickStep)));
    run.output = allocateVolume<T>(s.rows, s.columns, std::max(count, 0));
  }
  if (count < 1)
    warn("option -P: the volume has %d slices, but none from %d to %d", s.slices, s.pickLow,
         s.pickHigh);
  if (s.verbose) printf("picking slices %d %d %d %d\n", s.pickLow, high, s.pickStep, count);
  for (int k = 0; k < count; k++) {
    // Copies the whole slice at once, which relies on its rows being contiguous in memory.
    const T *const *slice = run.first[s.pickLow + k * s.pickStep];
    std::copy_n(slice[0], size_t(s.rows) * s.columns, run.output[k][0]);
  }
}

template <class T>
void pad(Run<T> &run) {
  if (run.settings.verbose) puts(" padding !!");
  // If the number of slices was set, makeOutput has already copied the input unshifted, and those
  // voxels would remain in the border.
  clear(run);
  copyMoved(run.first, run.output, run.settings.padRows / 2, run.settings.padColumns / 2);
}

template <class T>
void cut(Run<T> &run) {
  // A shift of -3 makes input row 3 the first output row. makeOutput has already checked the
  // window.
  copyMoved(run.first, run.output, -rowsCutBefore(run.settings), -columnsCutBefore(run.settings));
}
