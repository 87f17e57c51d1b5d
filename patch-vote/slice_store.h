// Loads slice files and keeps them in memory.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "lib/image/float_image.h"

// A slice whose outermost pixels are repeated `border` times on every side, so that patches that
// extend beyond the edge need no special treatment.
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

// Reads each slice file only once. All slices must have the same size.
class SliceStore {
 public:
  explicit SliceStore(int border) : border_(border) {}
  const Slice &load(const std::string &name);

 private:
  int border_;
  std::string first_;
  std::map<std::string, Slice> slices_;
};
