// Arrays of one to four dimensions of every voxel and vector type.
//
// An array made with sizes (a, b, c, d) is indexed [d][c][a][b]; callers pass rows, columns,
// slices, frames. It is one zeroed block: pointer tables in front, behind them all elements
// without gaps, so that V[0][0] is the whole volume in file order.
#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>

#include "libvolume/vectors.h"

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

// The named families: UCalloc3d(rows, columns, slices), UCfree3d(V, slices, rows) and so on.
// A one-dimensional array is given back with free().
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

// The same arrays for an element size known only at run time.
void *MyAlloc1d(int elementSize, int n);
void **MyAlloc2d(int elementSize, int a, int b);
void ***MyAlloc3d(int elementSize, int a, int b, int c);
void Myfree1d(void *array);
void Myfree2d(int elementSize, int a, void *array);
void Myfree3d(int elementSize, int c, int a, void *array);

// A volume that frees itself: what programs use. v[slice][row][column], or data() in file order.
template <class T>
class Volume {
 public:
  Volume() = default;
  Volume(int rows, int columns, int slices)
      : Volume(allocate3d<T>(rows, columns, slices), rows, columns, slices) {}
  // As large as another one, and empty: auto map = Volume<float>::like(image);
  template <class Other>
  static Volume like(const Volume<Other> &other) {
    return {other.rows(), other.columns(), other.slices()};
  }
  // For programs with a message of their own: without voxels when the memory cannot be had.
  static Volume tryMake(int rows, int columns, int slices) {
    const int sizes[] = {slices, rows, columns};
    void *table = tryAllocateArray(3, sizes, sizeof(T));
    return table ? Volume(static_cast<T ***>(table), rows, columns, slices) : Volume();
  }
  Volume(Volume &&other) noexcept { swap(other); }
  Volume &operator=(Volume &&other) noexcept {
    Volume(std::move(other)).swap(*this);
    return *this;
  }
  ~Volume() { freeArray(table_); }

  Volume copy() const {
    Volume result = like(*this);
    std::copy(begin(), end(), result.begin());
    return result;
  }

  int rows() const { return rows_; }
  int columns() const { return columns_; }
  int slices() const { return slices_; }
  size_t size() const { return size_t(rows_) * columns_ * slices_; }
  bool contains(int slice, int row, int column) const {
    return slice >= 0 && slice < slices_ && row >= 0 && row < rows_ && column >= 0 &&
           column < columns_;
  }

  T **operator[](int slice) { return table_[slice]; }
  const T *const *operator[](int slice) const { return table_[slice]; }
  T *data() { return size() ? table_[0][0] : nullptr; }
  const T *data() const { return size() ? table_[0][0] : nullptr; }
  T *begin() { return data(); }
  T *end() { return data() + size(); }
  const T *begin() const { return data(); }
  const T *end() const { return data() + size(); }

 private:
  Volume(T ***table, int rows, int columns, int slices)
      : table_(table), rows_(rows), columns_(columns), slices_(slices) {}
  void swap(Volume &other) {
    std::swap(table_, other.table_);
    std::swap(rows_, other.rows_);
    std::swap(columns_, other.columns_);
    std::swap(slices_, other.slices_);
  }

  T ***table_ = nullptr;
  int rows_ = 0, columns_ = 0, slices_ = 0;
};
