// Reads and writes image files as plain float arrays, for programs that don't need ITK's own
// classes: these compile without ITK's headers. Voxels of all other types are converted to float.
// Errors throw exceptions; see guard.h.
#pragma once

#include <array>
#include <string>
#include <vector>

// Axes are in ITK's order: columns, rows, slices. Spacing and origin are in mm.
template <int D>
struct ImageGrid {
  std::array<int, D> size{};
  std::array<double, D> spacing, origin{};
  std::array<double, D * D> direction{};  // row by row

  ImageGrid() {
    spacing.fill(1);
    for (int d = 0; d < D; d++) direction[d * D + d] = 1;
  }
};

template <int D>
struct FloatImage : ImageGrid<D> {
  std::vector<float> voxels;  // the first index varies fastest

  FloatImage() = default;
  explicit FloatImage(const ImageGrid<D> &grid) : ImageGrid<D>(grid) {
    size_t count = 1;
    for (int length : grid.size) count *= length;
    voxels.resize(count);
  }
};

// D is 2 or 3.
template <int D>
FloatImage<D> readFloatImage(const std::string &name);
// The same for an image that must have the size of another one. Warns if its orientation or voxel
// size differs. `otherName` is for the messages.
template <int D>
FloatImage<D> readFloatImageLike(const std::string &name, const std::string &otherName,
                                 const ImageGrid<D> &other);
template <int D>
void writeFloatImage(const std::string &name, const FloatImage<D> &image);
