// Helpers for image files with float voxels.
#pragma once

#include "lib/image/float_image.h"
#include "tests/support/support.h"

// Makes an image; `value` returns the voxel at (slice, row, column).
template <class Value>
FloatImage<3> makeImage(int width, int height, int slices, Value value) {
  ImageGrid<3> grid;
  grid.size = {width, height, slices};
  FloatImage<3> image(grid);
  image.voxels = makeVolume<float>(height, width, slices, value);
  return image;
}

// Writes an image with a single row of voxels.
inline void writeLine(const std::string &name, const std::vector<float> &voxels) {
  writeFloatImage(name,
                  makeImage(int(voxels.size()), 1, 1, [&](int, int, int j) { return voxels[j]; }));
}
// Reads the voxels of any image.
inline std::vector<float> voxels(const std::string &name) {
  return readFloatImage<3>(name).voxels;
}
