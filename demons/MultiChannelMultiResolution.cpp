/*
 * Builds the levels by smoothing each full-size channel and sampling it on the grid that ITK's
 * pyramid filter describes for the level. The filter is asked for its output information only and
 * never computes pixels. Channels are worked on separately, each filling its own list, and are
 * then regrouped by level in their original order.
 */
#include "demons/MultiChannelMultiResolution.h"

#include <itkMultiResolutionPyramidImageFilter.h>

template <unsigned D>
MultiChannelPyramid<D>::MultiChannelPyramid(const MultiChannelImage<D> &base, unsigned levels)
    : levels_(levels) {
  using Channel = ScalarImage<D>;
  if (base.GetNumberOfChannels() == 0) return;
  // ITK tells the grids of the levels. The images are made as it makes them, only much faster.
  const auto pyramid = itk::MultiResolutionPyramidImageFilter<Channel, Channel>::New();
  pyramid->SetInput(base.GetNthChannel(0));
  pyramid->SetNumberOfLevels(levels);
  pyramid->UpdateOutputInformation();
  std::vector<std::vector<typename Channel::Pointer>> images(base.GetNumberOfChannels());
  forEach(images.size(), [&](size_t n) {
    for (unsigned level = 0; level < levels; level++) {
      const Channel &grid = *pyramid->GetOutput(level);
      // The smoothing follows the shrink factor of axis 0. For three levels ITK's default factors
      // are 4, 2 and 1, which give 2, 1 and 0.5, so the full grid is smoothed as well.
      auto image = smoothImage<D>(*base.GetNthChannel(n), 0.5 * pyramid->GetSchedule()[level][0]);
      if (level + 1 < levels) {  // the last level has the full grid
        const auto smooth = image;
        image = allocateLike<Channel>(grid);
        forEachRow(grid.GetLargestPossibleRegion(), [&](size_t, const itk::Index<D> &first) {
          sampleRow<D>(*smooth, findSources<D>(*smooth, grid, first, nullptr), 0,
                       image->GetBufferPointer() + image->ComputeOffset(first));
        });
      }
      images[n].push_back(image);
    }
  });
  for (const auto &channel : images)
    for (unsigned level = 0; level < levels; level++) levels_[level].PendAChannel(channel[level]);
}

template class MultiChannelPyramid<2>;
template class MultiChannelPyramid<3>;
