// Arrays of one to four dimensions for all voxel and vector types. The caller must free them;
// Volume<T> (lib/volume/volume.h) and std::vector free their memory themselves.
#pragma once

#include "lib/numeric/arrays.h"

// Defines UCalloc3d(rows, columns, slices), UCfree3d(V, slices, rows) and so on. Free
// one-dimensional arrays with free().
#define ARRAY_FAMILY(PREFIX, T)                              \
  inline T *PREFIX##alloc1d(int a) {                         \
    return allocate1d<T>(a);                                 \
  }                                                          \
  inline T **PREFIX##alloc2d(int a, int b) {                 \
    return allocate2d<T>(a, b);                              \
  }                                                          \
  inline T ***PREFIX##alloc3d(int a, int b, int c) {         \
    return allocate3d<T>(a, b, c);                           \
  }                                                          \
  inline T ****PREFIX##alloc4d(int a, int b, int c, int d) { \
    return allocate4d<T>(a, b, c, d);                        \
  }                                                          \
  inline void PREFIX##free2d(T **array, int) {               \
    freeArray(array);                                        \
  }                                                          \
  inline void PREFIX##free3d(T ***array, int, int) {         \
    freeArray(array);                                        \
  }                                                          \
  inline void PREFIX##free4d(T ****array, int, int, int) {   \
    freeArray(array);                                        \
  }

ARRAY_FAMILY(C, char)
ARRAY_FAMILY(UC, unsigned char)
ARRAY_FAMILY(S, short)
ARRAY_FAMILY(US, unsigned short)
ARRAY_FAMILY(I, int)
ARRAY_FAMILY(L, long)
ARRAY_FAMILY(F, float)
ARRAY_FAMILY(D, double)
ARRAY_FAMILY(UCvector2d, UCvector2d)
ARRAY_FAMILY(UCvector3d, UCvector3d)
ARRAY_FAMILY(Svector2d, Svector2d)
ARRAY_FAMILY(Svector3d, Svector3d)
ARRAY_FAMILY(Ivector2d, Ivector2d)
ARRAY_FAMILY(Ivector3d, Ivector3d)
ARRAY_FAMILY(Ivector4d, Ivector4d)
ARRAY_FAMILY(Lvector2d, Lvector2d)
ARRAY_FAMILY(Lvector3d, Lvector3d)
ARRAY_FAMILY(Fvector2d, Fvector2d)
ARRAY_FAMILY(Fvector3d, Fvector3d)
ARRAY_FAMILY(Fvector4d, Fvector4d)
ARRAY_FAMILY(Dvector2d, Dvector2d)
ARRAY_FAMILY(Dvector3d, Dvector3d)
ARRAY_FAMILY(Fsphere, Fsphere)
ARRAY_FAMILY(ImgAttribute, ImgAttribute)
ARRAY_FAMILY(HeadImgAttribute, HeadImgAttribute)
ARRAY_FAMILY(DTItensor, DTItensor)
ARRAY_FAMILY(DTIattribute, DTIattribute)
#undef ARRAY_FAMILY

// The same for element sizes that are only known at run time.
void *MyAlloc1d(int elementSize, int n);
void **MyAlloc2d(int elementSize, int a, int b);
void ***MyAlloc3d(int elementSize, int a, int b, int c);
void Myfree1d(void *array);
void Myfree2d(int elementSize, int a, void *array);
void Myfree3d(int elementSize, int c, int a, void *array);
