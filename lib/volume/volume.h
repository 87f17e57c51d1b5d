// A volume of voxels or vectors. It owns its memory.
#pragma once

#include <algorithm>
#include <cstddef>
#include <utility>

#include "lib/numeric/arrays.h"
#include "lib/numeric/vectors.h"

// Voxels are accessed as v[slice][row][column], as v[p] with p = {row, column, slice}, or through
// data() in the order of raw files.
//
// Functions take the index of a voxel either as three ints (slice, row, column) or as an Ivector3d,
// whose x is the row, y the column and z the slice.
template <class T>
class Volume {
 public:
  Volume() = default;
  Volume(int rows, int columns, int slices)
      : Volume(allocate3d<T>(rows, columns, slices), rows, columns, slices) {}
  // A zero-filled volume of the same size: auto map = Volume<float>::like(image);
  template <class Other>
  static Volume like(const Volume<Other> &other) {
    return {other.rows(), other.columns(), other.slices()};
  }
  // Returns a volume without voxels if there is not enough memory, for programs that print their
  // own message.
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
  bool contains(const Ivector3d &p) const { return contains(p.z, p.x, p.y); }

  T **operator[](int slice) { return table_[slice]; }
  const T *const *operator[](int slice) const { return table_[slice]; }
  T &operator[](const Ivector3d &p) { return table_[p.z][p.x][p.y]; }
  const T &operator[](const Ivector3d &p) const { return table_[p.z][p.x][p.y]; }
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
