// The resolution levels of an image or histogram field. Level 0 is the coarsest, the last level has
// the full grid.
#pragma once

#include <vector>

#include "registration/demons/HistogramField.h"

template <unsigned D>
struct LevelGrid {
  typename itk::ImageBase<D>::Pointer grid;
  unsigned shrinkFactor;  // how many times coarser than the full grid, along the first axis
};
// The grids of all levels.
template <unsigned D>
std::vector<LevelGrid<D>> levelGrids(const itk::ImageBase<D> &full, unsigned levels);

template <unsigned D>
class MultiChannelPyramid {
 public:
  MultiChannelPyramid(const MultiChannelImage<D> &base, unsigned levels);

  // Moves a level out of the pyramid, so that the caller decides when its memory is released.
  MultiChannelImage<D> RetrieveLevel(unsigned level) { return std::move(levels_[level]); }

 private:
  std::vector<MultiChannelImage<D>> levels_;
};
