// Operations that shift the voxels of the first input, or swap and reverse its axes.
#pragma once

#include <cstring>
#include <limits>
#include <vector>

#include "volume-tools/calculator/run.h"

// Shifts every slice cyclically by this many rows and columns.
template <class T>
void shiftAround(Run<T> &run, long long rows, long long columns) {
  const Volume<T> &from = run.first;
  const auto wrap = [](long long index, int n) { return int((index % n + n) % n); };
  const int firstColumn = wrap(-columns, from.columns());
  for (int k = 0; k < std::min(from.slices(), run.output.slices()); k++)
    for (int i = 0; i < from.rows(); i++) {
      const T *row = from[k][wrap(i - rows, from.rows())];
      std::rotate_copy(row, row + firstColumn, row + from.columns(), run.output[k][i]);
    }
}

// Finds the darkest column in the right half of the middle slice, and returns the shift that makes
// it the first column. If it is the last column, the shift is 0.
template <class T>
int getShiftAmount(const Volume<T> &volume) {
  const int middle = volume.slices() / 2, columns = volume.columns();
  int darkest = columns, smallestSum = 0;
  for (int j = columns / 2; j < columns; j++) {
    int sum = 0;
    for (int i = 0; i < volume.rows(); i++) sum = limitToVoxel<int>(sum + volume[middle][i][j]);
    if (darkest == columns || sum < smallestSum) {
      darkest = j;
      smallestSum = sum;
    }
  }
  return columns - darkest > 1 ? columns - darkest : 0;
}

template <class T>
void shift(Run<T> &run) {
  const int amount = run.settings.shiftAmount;
  switch (run.settings.shiftDirection) {
    case 'H':
      printf("Horizonal shifting %d", amount);
      shiftAround(run, 0, amount);
      break;
    case 'V':
      printf("vertical shifting %d", amount);
      shiftAround(run, amount, 0);
      break;
    case 'D': {
      puts("the program will decide the horizontal shifting");
      const int decided = getShiftAmount(run.first);
      if (decided != 0)
        printf("Calculated horizontal shifting is %d\n", decided);
      else
        puts(
            "I did not think you need shift the image volume, so no shifting was did to the "
            "original image volume");
      shiftAround(run, 0, decided);
      break;
    }
    default:
      warn("option -S: the direction must be H, V or D");
  }
}

constexpr char axisLetters[] = "zxy";  // slices, rows, columns

// For each input axis (slices, rows, columns): the output axis, as an index into axisLetters, and
// whether the order is reversed.
struct Orientation {
  int target[3];
  bool reversed[3];
};

inline Orientation parseOrientation(const std::string &text) {
  Orientation orientation = {};
  bool taken[3] = {};
  const char *letter = text.c_str();
  for (int axis = 0; axis < 3; axis++, letter++) {
    if (*letter == '-') {
      orientation.reversed[axis] = true;
      letter++;
    }
    const char *found = *letter ? strchr(axisLetters, *letter) : nullptr;
    if (!found || taken[found - axisLetters]) fail("error passing orientation parameters");
    orientation.target[axis] = found - axisLetters;
    taken[found - axisLetters] = true;
  }
  return orientation;
}

// Copies the input to the output with permuted and reversed axes.
template <class T>
void moveAxes(const Volume<T> &from, const Orientation &orientation, Volume<T> &to) {
  const long sizes[] = {from.slices(), from.rows(), from.columns()};
  const long strides[] = {long(from.rows()) * from.columns(), from.columns(), 1};
  // The input voxel that becomes the first output voxel, and the input strides along the output's
  // axes.
  const T *start = from.data();
  long steps[3];
  int slices = 0;
  for (int axis = 0; axis < 3; axis++) {
    const int target = orientation.target[axis];
    steps[target] = orientation.reversed[axis] ? -strides[axis] : strides[axis];
    if (orientation.reversed[axis]) start += (sizes[axis] - 1) * strides[axis];
    if (target == 0) slices = sizes[axis];
  }
  for (int k = 0; k < std::min(slices, to.slices()); k++)
    for (int i = 0; i < to.rows(); i++)
      for (int j = 0; j < to.columns(); j++)
        to[k][i][j] = start[k * steps[0] + i * steps[1] + j * steps[2]];
}

template <class T>
void reorient(Run<T> &run) {
  const Orientation orientation = parseOrientation(run.settings.orientation);
  const int *target = orientation.target;
  int sizes[3];
  sizes[target[0]] = run.first.slices();
  sizes[target[1]] = run.first.rows();
  sizes[target[2]] = run.first.columns();
  printf("tempxyz is from (z,x,y) to (%c,%c,%c)\n", axisLetters[target[0]], axisLetters[target[1]],
         axisLetters[target[2]]);
  printf("rotated result of z,x,y are(%d,%d,%d)\n", sizes[0], sizes[1], sizes[2]);
  run.output = allocateVolume<T>(sizes[1], sizes[2], sizes[0]);
  if (run.settings.verbose) puts("outImge mem allocated");
  moveAxes(run.first, orientation, run.output);
}

// Returns the 98th percentile of the voxels above 5.
template <class T>
int brightThreshold(const Volume<T> &volume) {
  std::vector<long long> histogram(std::numeric_limits<T>::max() + 1);
  long long total = 0, count = 0;
  for (T voxel : volume)
    if (voxel > 5) {
      histogram[voxel]++;
      total++;
    }
  int bin = 1;
  while ((count += histogram[bin]) < 0.98 * total) bin++;
  return bin;
}

// Whether the first slices contain more bright voxels than the last ones. If so, the slices are
// stored in reverse order. Only the middle third of the rows is used.
template <class T>
bool slicesAreReversed(const Volume<T> &volume, bool verbose) {
  int threshold = 0;
  if constexpr (Build<T>::flipsByHistogram) threshold = brightThreshold(volume);
  const int rows = volume.rows();
  const int firstRow = int(rows + 2 * rows / -3.0), endRow = int(rows + rows / -3.0);
  const int window = volume.slices() < 30 ? volume.slices() / 2 : 30;
  const auto brightVoxels = [&](int firstSlice) {
    long long count = 0;
    for (int k = firstSlice; k < firstSlice + window; k++)
      for (int i = firstRow; i < endRow; i++)
        count += std::count_if(volume[k][i], volume[k][i] + volume.columns(),
                               [=](T voxel) { return voxel > threshold; });
    return count;
  };
  const long long first = brightVoxels(0), last = brightVoxels(volume.slices() - window);
  if (verbose) printf("%lld,%lld with thres %d\n", last, first, threshold);
  return first > last;
}

template <class T>
void flip(Run<T> &run) {
  Orientation orientation = {{0, 1, 2}, {}};
  switch (run.settings.flipCode) {
    case 0:
      orientation.reversed[1] = true;
      break;
    case 1:
      orientation.reversed[2] = true;
      break;
    case 2:
      orientation.reversed[0] = true;
      break;
    case 5:
      orientation.reversed[0] = slicesAreReversed(run.first, run.settings.verbose);
      if (orientation.reversed[0]) puts("1");
      break;
    default:
      fail("ERROR in flipping");
  }
  moveAxes(run.first, orientation, run.output);
}
