// Image files of floats for the tests.
#pragma once

#include "lib/image/float_image.h"
#include "tests/support/support.h"

// From the value at (slice, row, column).
template <class Value>
FloatImage<3> makeImage(int width, int height, int slices, Value value) {
  ImageGrid<3> grid;
  grid.size = {width, height, slices};
  FloatImage<3> image(grid);
  image.voxels = makeVolume<float>(height, width, slices, value);
  return image;
}

// Images of a single line, and the voxels of any.
inline void writeLine(const std::string &name, const std::vector<float> &voxels) {
  writeFloatImage(name,
                  makeImage(int(voxels.size()), 1, 1, [&](int, int, int j) { return voxels[j]; }));
}
inline std::vector<float> voxels(const std::string &name) {
  return readFloatImage<3>(name).voxels;
}
