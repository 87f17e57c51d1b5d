// Image files as plain arrays, for programs that need nothing else of ITK and compile without it.
// Voxels of any stored type arrive as floats. What goes wrong throws; see guard.h.
#pragma once

#include <array>
#include <string>
#include <vector>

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
  std::vector<float> voxels;  // the first index fastest

  FloatImage() = default;
  explicit FloatImage(const ImageGrid<D> &grid) : ImageGrid<D>(grid) {
    size_t count = 1;
    for (int length : grid.size) count *= length;
    voxels.resize(count);
  }
};

// For 2 and 3 dimensions.
template <int D>
FloatImage<D> readFloatImage(const std::string &name);
// An image to be walked together with another one: its sizes must be the same.
template <int D>
FloatImage<D> readFloatImageLike(const std::string &name, const std::string &otherName,
                                 const ImageGrid<D> &other);
template <int D>
void writeFloatImage(const std::string &name, const FloatImage<D> &image);
