// Arrays with one to four dimensions, for all voxel and vector types.
//
// An array V created with the sizes (a, b, c, d) is indexed V[d][c][a][b]; callers pass rows,
// columns, slices, frames. It is one zero-filled block: first the pointer tables, then all elements
// without gaps. In three dimensions, V[0][0] therefore points to the whole volume in file order.
#pragma once

#include <cstddef>

#include "lib/numeric/vectors.h"

// Allocates the block for an array. `sizes` starts with the outermost index. Ends the program if a
// size is negative or there is not enough memory.
void *allocateArray(int dimensions, const int *sizes, size_t elementSize);
// Like allocateArray, but returns null if there is not enough memory.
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
