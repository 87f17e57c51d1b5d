// The resolution levels of a histogram field, from the coarsest (0) to the full grid.
#pragma once

#include <vector>

#include "demons/HistogramField.h"

template <unsigned D>
class MultiChannelPyramid {
 public:
  MultiChannelPyramid(const MultiChannelImage<D> &base, unsigned levels);

  // Hands a level over: its memory is given back when the caller is done with it.
  MultiChannelImage<D> RetrieveLevel(unsigned level) { return std::move(levels_[level]); }

 private:
  std::vector<MultiChannelImage<D>> levels_;
};
