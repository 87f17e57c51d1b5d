// Arrays of one to four dimensions of every voxel and vector type.
//
// An array made with sizes (a, b, c, d) is indexed [d][c][a][b]; callers pass rows, columns,
// slices, frames. It is one zeroed block: pointer tables in front, behind them all elements
// without gaps, so that V[0][0] is the whole volume in file order.
#pragma once

#include <cstddef>

#include "lib/numeric/vectors.h"

// The block behind every array, sizes given from the outermost index inwards. Ends the program
// when a size is negative or the memory cannot be had.
void *allocateArray(int dimensions, const int *sizes, size_t elementSize);
// Null when the memory cannot be had.
void *tryAllocateArray(int dimensions, const int *sizes, size_t elementSize);
void freeArray(void *array);

template <class T>
T *allocate1d(int a) {
  return static_cast<T *>(allocateArray(1, &a, sizeof(T)));
}
template <class T>
T **allocate2d(int a, int b) {
  const int sizes[] = {a, b};
  return static_cast<T **>(allocateArray(2, sizes, sizeof(T)));
}
template <class T>
T ***allocate3d(int a, int b, int c) {
  const int sizes[] = {c, a, b};
  return static_cast<T ***>(allocateArray(3, sizes, sizeof(T)));
}
template <class T>
T ****allocate4d(int a, int b, int c, int d) {
  const int sizes[] = {d, c, a, b};
  return static_cast<T ****>(allocateArray(4, sizes, sizeof(T)));
}
