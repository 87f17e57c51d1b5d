// Vectors, matrices and cubes with index bounds chosen by the caller, such as 1 to n. Each is a
// single, uninitialised memory block: first the pointers, then all elements.
//
//   unsigned char ***volume = bndBcube(1, slices, 1, rows, 1, columns);
//   bndReadByte(&volume[1][1][1], count, "file");
//   bndFreeBcube(volume, 1);
//
// The letters before "vector", "matrix" or "cube" stand for the element type: B, Us, S, Ui, I, F,
// D, and B2d ... D3d for pairs and triples.
#pragma once

#include <cstddef>

#include "lib/numeric/vectors.h"

// Prints the message on the error stream and ends the program with status 1.
[[noreturn]] void bndError(const char *message);

// Read `count` voxels, for example into a cube. Return -1 if the file cannot be opened, otherwise
// 0.
int bndReadByte(unsigned char *buffer, size_t count, const char *name);
int bndReadUshort(unsigned short *buffer, size_t count, const char *name);

// Allocates memory. Ends the program with this message if there is not enough.
void *bndAllocate(size_t bytes, const char *message);
void bndFree(void *block);

template <class T>
T *bndVector(long lo, long hi, const char *message) {
  return static_cast<T *>(bndAllocate((hi - lo + 1) * sizeof(T), message)) - lo;
}

template <class T>
T **bndMatrix(long rlo, long rhi, long clo, long chi, const char *message) {
  const long rows = rhi - rlo + 1, columns = chi - clo + 1;
  T **matrix =
      static_cast<T **>(bndAllocate(rows * sizeof(T *) + rows * columns * sizeof(T), message));
  T *elements = reinterpret_cast<T *>(matrix + rows);
  for (long i = 0; i < rows; i++) matrix[i] = elements + i * columns - clo;
  return matrix - rlo;
}

template <class T>
T ***bndCube(long slo, long shi, long rlo, long rhi, long clo, long chi, const char *message) {
  const long planes = shi - slo + 1, rows = rhi - rlo + 1, columns = chi - clo + 1;
  T ***cube = static_cast<T ***>(bndAllocate(
      planes * sizeof(T **) + planes * rows * (sizeof(T *) + columns * sizeof(T)), message));
  T **lines = reinterpret_cast<T **>(cube + planes);
  T *elements = reinterpret_cast<T *>(lines + planes * rows);
  for (long i = 0; i < planes * rows; i++) lines[i] = elements + i * columns - clo;
  for (long i = 0; i < planes; i++) cube[i] = lines + i * rows - rlo;
  return cube - slo;
}

#define BND_FLAT(KIND, T)                                                                    \
  inline T *bnd##KIND##vector(long lo, long hi) {                                            \
    return bndVector<T>(lo, hi, "allocation failure in bnd" #KIND "vector()");               \
  }                                                                                          \
  inline void bndFree##KIND##vector(T *handle, long lo) {                                    \
    bndFree(handle + lo);                                                                    \
  }                                                                                          \
  inline T **bnd##KIND##matrix(long rlo, long rhi, long clo, long chi) {                     \
    return bndMatrix<T>(rlo, rhi, clo, chi, "allocation failure 1 in bnd" #KIND "matrix()"); \
  }                                                                                          \
  inline void bndFree##KIND##matrix(T **handle, long rlo) {                                  \
    bndFree(handle + rlo);                                                                   \
  }
#define BND_ALL(KIND, T)                                                                           \
  BND_FLAT(KIND, T)                                                                                \
  inline T ***bnd##KIND##cube(long slo, long shi, long rlo, long rhi, long clo, long chi) {        \
    return bndCube<T>(slo, shi, rlo, rhi, clo, chi, "allocation failure 1 in bnd" #KIND "cube()"); \
  }                                                                                                \
  inline void bndFree##KIND##cube(T ***handle, long slo) {                                         \
    bndFree(handle + slo);                                                                         \
  }

BND_FLAT(Ui, unsigned int)
BND_ALL(B, unsigned char)
BND_ALL(Us, unsigned short)
BND_ALL(S, short)
BND_ALL(I, int)
BND_ALL(F, float)
BND_ALL(D, double)
BND_ALL(B2d, UCvector2d)
BND_ALL(I2d, Ivector2d)
BND_ALL(F2d, Fvector2d)
BND_ALL(D2d, Dvector2d)
BND_ALL(B3d, UCvector3d)
BND_ALL(I3d, Ivector3d)
BND_ALL(F3d, Fvector3d)
BND_ALL(D3d, Dvector3d)
#undef BND_ALL
#undef BND_FLAT
