/*
 * Loads each slice image once and keeps it with a border of repeated edge pixels, so that patches
 * can reach over the edge.
 */
#include "patch-vote/slice_store.h"

#include <algorithm>

#include "lib/program/fail.h"
#include "lib/program/files.h"

static Slice withBorder(const FloatImage<2> &image, int border) {
  Slice slice{image, border, {}};
  const long width = image.size[0], height = image.size[1];
  slice.pixels.reserve((width + 2L * border) * (height + 2L * border));
  for (long y = -border; y < height + border; y++) {
    // Rows outside the image repeat the nearest one: y = -3 uses row 0. The corners thus repeat
    // the corner pixels.
    const float *row = &image.voxels[std::clamp(y, 0L, height - 1) * width];
    slice.pixels.insert(slice.pixels.end(), border, row[0]);
    slice.pixels.insert(slice.pixels.end(), row, row + width);
    slice.pixels.insert(slice.pixels.end(), border, row[width - 1]);
  }
  return slice;
}

const Slice &SliceStore::load(const std::string &name) {
  const auto known = slices_.find(name);
  if (known != slices_.end()) return known->second;
  if (!canOpen(name))
    fail("%s: this slice file is missing; set ConverstionSemaphore to 1 to create it",
         name.c_str());
  // The first slice loaded sets the grid against which later ones are read, so its name must be
  // recorded before the store gains an entry.
  if (slices_.empty()) first_ = name;
  const FloatImage<2> image = slices_.empty()
                                  ? readFloatImage<2>(name)
                                  : readFloatImageLike(name, first_, slices_.at(first_).grid);
  return slices_.emplace(name, withBorder(image, border_)).first->second;
}
