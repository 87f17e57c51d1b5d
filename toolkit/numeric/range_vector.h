// Vectors and matrices with a chosen index range, for matrix_kit.h and solver_kit.h. The two
// headers use different element types and error functions.
#pragma once

#include <cstdlib>

using ErrorExit = void (*)(const char *message);

template <class T>
T *makeRangeVector(long nl, long nh, ErrorExit error, const char *message) {
  const long count = nh - nl + 1;
  // One extra element, because even an empty vector needs an address.
  void *block = count < 0 ? nullptr : calloc(size_t(count) + 1, sizeof(T));
  if (!block) error(message);
  return static_cast<T *>(block) - nl;
}

template <class T>
void freeRangeVector(T *v, long nl) {
  free(v + nl);
}

template <class T>
T **makeRangeMatrix(long nrl, long nrh, long ncl, long nch, ErrorExit error,
                    const char *tableMessage, const char *rowMessage) {
  T **m = makeRangeVector<T *>(nrl, nrh, error, tableMessage);
  for (long row = nrl; row <= nrh; row++) m[row] = makeRangeVector<T>(ncl, nch, error, rowMessage);
  return m;
}

template <class T>
void freeRangeMatrix(T **m, long nrl, long nrh, long ncl) {
  for (long row = nrl; row <= nrh; row++) freeRangeVector(m[row], ncl);
  freeRangeVector(m, nrl);
}
