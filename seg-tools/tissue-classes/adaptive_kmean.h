// The tissue segmentation's second stage: class means that vary over the volume, and labels that
// also look at their neighbours.
#pragma once

#include <vector>

#include "seg-tools/tissue-classes/kmean.h"

// The class means of one echo in windows around the points of a grid, and between them.
class WindowMeanGrid {
 public:
  WindowMeanGrid(const Echo &echo, const Labels &labels) : echo_(echo), labels_(labels) {}

  // The means over the whole volume, which stand in where a window holds too little of a class.
  void Total_Mn(int classes);
  // The half-sizes of the windows, within slices and across them, are also the grid's spacing.
  void Update_Mn(int halfSize, int halfSlices);
  // The class means at a labelled voxel.
  void Interp_Mn(int slice, int row, int column, float *means) const;
  // The same for a part of a row, class after class.
  void interpolate(int slice, int row, int begin, int end, float *means) const;

  // The weighted sum of squared differences from the means over the whole volume.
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

// Changes the labels of what is labelled. Five classes become three: returns how many are left. The
// grid of the first echo holds the means that belong to the result.
int adpKmean3D(const Echoes &echoes, Labels &labels, std::vector<WindowMeanGrid> &grids,
               int classes, const VoxelSize &voxel);
