// Finds connected regions of voxels.
//
//   Flood flood(min, max, {}, [&](int slice, int row, int column) { return mask[slice]...; });
//   if (flood.from(slice, row, column) < 100)
//     flood.visit([&](int slice, int row, int column) { ... });
//
// A region consists of open voxels within the box from `min` to `max` inclusive. Each voxel is
// found only once, even if from() is called again. In these vectors, x is the row, y the column
// and z the slice.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

#include "lib/volume/volume.h"

// Largest distance between neighbouring voxels of a region, along each axis. With 0, a region does
// not extend along that axis.
struct FloodReach {
  int rows = 1, columns = 1, slices = 1;
  bool alongAxes = true;  // false: also diagonally, anywhere within this distance
};

class Flood {
 public:
  template <class Open>
  Flood(const Ivector3d &min, const Ivector3d &max, FloodReach reach, Open open) {
    const int rows = max.x - min.x + 1, columns = max.y - min.y + 1, slices = max.z - min.z + 1;
    if (rows < 1 || columns < 1 || slices < 1) return;
    // A margin of closed voxels makes bounds tests unnecessary.
    margin_ = {std::clamp(reach.rows, 0, rows), std::clamp(reach.columns, 0, columns),
               std::clamp(reach.slices, 0, slices)};
    start_ = min - margin_;
    open_ = Volume<unsigned char>(rows + 2 * margin_.x, columns + 2 * margin_.y,
                                  slices + 2 * margin_.z);
#pragma omp parallel for
    for (int k = min.z; k <= max.z; k++)
      for (int i = min.x; i <= max.x; i++)
        for (int j = min.y; j <= max.y; j++)
          open_[Ivector3d{i, j, k} - start_] = bool(open(k, i, j));
    region_.reserve(std::count(open_.begin(), open_.end(), 1));

    for (int z = -margin_.z; z <= margin_.z; z++)
      for (int x = -margin_.x; x <= margin_.x; x++)
        for (int y = -margin_.y; y <= margin_.y; y++)
          if ((x || y || z) && (!reach.alongAxes || (x != 0) + (y != 0) + (z != 0) == 1))
            steps_.push_back((ptrdiff_t(z) * open_.rows() + x) * open_.columns() + y);
  }

  // Finds the region of this voxel and returns its size in voxels, or 0 if the voxel is closed or
  // belongs to a region that was found before.
  size_t from(int slice, int row, int column) {
    region_.clear();
    unsigned char *const open = open_.data();
    const auto reach = [&](size_t voxel) {
      if (!open[voxel]) return;
      open[voxel] = false;
      region_.push_back(voxel);
    };
    reach(&open_[Ivector3d{row, column, slice} - start_] - open);
    for (size_t n = 0; n < region_.size(); n++)
      for (const ptrdiff_t step : steps_) reach(region_[n] + step);
    return region_.size();
  }

  // Calls visit(slice, row, column) for each voxel of the last region.
  template <class Visit>
  void visit(Visit visit) const {
    for (const size_t voxel : region_) {
      const size_t line = voxel / open_.columns();
      visit(int(line / open_.rows()) + start_.z, int(line % open_.rows()) + start_.x,
            int(voxel % open_.columns()) + start_.y);
    }
  }

 private:
  Ivector3d margin_ = {}, start_ = {};
  Volume<unsigned char> open_;
  std::vector<ptrdiff_t> steps_;
  std::vector<size_t> region_;
};
