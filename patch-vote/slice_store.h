// Slices of volumes as the votes read them.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "lib/image/float_image.h"

// A slice with its outermost pixels repeated on every side, so that a patch around any of its
// pixels can be read without asking where the slice ends.
struct Slice {
  ImageGrid<2> grid;
  int border;
  std::vector<float> pixels;

  int width() const { return grid.size[0]; }
  int height() const { return grid.size[1]; }
  const float *row(int y) const {
    return &pixels[(size_t(y) + border) * (size_t(width()) + 2 * size_t(border)) + border];
  }
};

// Reads each slice file at most once. All must have the size of the first one.
class SliceStore {
 public:
  explicit SliceStore(int border) : border_(border) {}
  const Slice &load(const std::string &name);

 private:
  int border_;
  std::string first_;
  std::map<std::string, Slice> slices_;
};
