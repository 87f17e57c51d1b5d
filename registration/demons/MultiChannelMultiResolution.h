// The resolution levels of an image or histogram field, from the coarsest (0) to the full grid.
#pragma once

#include <vector>

#include "registration/demons/HistogramField.h"

// The grids of the levels, and how many voxels of the full grid lie along the first axis of theirs.
template <unsigned D>
struct LevelGrid {
  typename itk::ImageBase<D>::Pointer grid;
  unsigned shrinkFactor;
};
template <unsigned D>
std::vector<LevelGrid<D>> levelGrids(const itk::ImageBase<D> &full, unsigned levels);

template <unsigned D>
class MultiChannelPyramid {
 public:
  MultiChannelPyramid(const MultiChannelImage<D> &base, unsigned levels);

  // Hands a level over: its memory is given back when the caller is done with it.
  MultiChannelImage<D> RetrieveLevel(unsigned level) { return std::move(levels_[level]); }

 private:
  std::vector<MultiChannelImage<D>> levels_;
};
