/*
 * Wraps the library's array allocation for untyped elements; a failed one-dimensional allocation
 * ends the program.
 */
#include "toolkit/numeric/arrays.h"

#include <cstdio>
#include <cstdlib>

void *MyAlloc1d(int elementSize, int n) {
  void *array = tryAllocateArray(1, &n, elementSize);
  if (!array) {
    puts("error in allocate 1d memory");
    exit(-1);
  }
  return array;
}

void **MyAlloc2d(int elementSize, int a, int b) {
  const int sizes[] = {a, b};
  return static_cast<void **>(allocateArray(2, sizes, elementSize));
}

void ***MyAlloc3d(int elementSize, int a, int b, int c) {
  // The slices come first, so the array is indexed [slice][row][column] although the arguments
  // start with the rows.
  const int sizes[] = {c, a, b};
  return static_cast<void ***>(allocateArray(3, sizes, elementSize));
}

void Myfree1d(void *array) {
  free(array);
}
void Myfree2d(int, int, void *array) {
  free(array);
}
void Myfree3d(int, int, int, void *array) {
  free(array);
}
