// Second stage of the tissue segmentation: class means vary over the volume, and a voxel's label
// also depends on its neighbours.
#pragma once

#include <vector>

#include "seg-tools/tissue-classes/kmean.h"

// Class means of one echo that vary over the volume. They are measured in windows around the points
// of a coarse grid, and interpolated in between.
class WindowMeanGrid {
 public:
  WindowMeanGrid(const Echo &echo, const Labels &labels) : echo_(echo), labels_(labels) {}

  // Computes the class means over the whole volume. They are used for windows with too few voxels
  // of a class.
  void Total_Mn(int classes);
  // Measures the class means in all windows. `halfSize` (rows and columns) and `halfSlices` are the
  // distances from a window's centre to its sides, and also the spacing of the grid.
  void Update_Mn(int halfSize, int halfSlices);
  // Interpolates the class means at a labelled voxel.
  void Interp_Mn(int slice, int row, int column, float *means) const;
  // Interpolates the class means in columns `begin` to `end` - 1 of a row. `means` receives the
  // means of the first class in all columns, then those of the second class, and so on.
  void interpolate(int slice, int row, int begin, int end, float *means) const;

  // Returns the sum of squared differences between voxels and their class means over the whole
  // volume, times the echo's weight.
  float Likelihood(int classes);

 private:
  const float *at(int slice, int row, int column) const {
    return &means_[((size_t(slice) * rows_ + row) * columns_ + column) * totals_.size()];
  }
  void measureWindow(int slice, int row, int column, int halfSize, int halfSlices, float *means);

  const Echo &echo_;
  const Labels &labels_;
  std::vector<float> totals_, means_;
  int spacing_ = 1, sliceSpacing_ = 1, rows_ = 0, columns_ = 0;
};

struct VoxelSize {
  float inPlane = 0.9375, thickness = 1.5;
  float volume() const { return inPlane * inPlane * thickness; }
};

// Relabels all labelled voxels, and merges five classes into three at the end. Returns the final
// number of classes. After a merge, the first grid contains the class means for the final labels;
// otherwise, it contains those measured before the last relabelling.
int adpKmean3D(const Echoes &echoes, Labels &labels, std::vector<WindowMeanGrid> &grids,
               int classes, const VoxelSize &voxel);
