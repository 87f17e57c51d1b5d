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
  for (unsigned level = 0; level < levels; level++) {
    const Channel &grid = *pyramid->GetOutput(level);
    const double sigma = 0.5 * pyramid->GetSchedule()[level][0];
    for (size_t n = 0; n < base.GetNumberOfChannels(); n++) {
      auto image = smoothImage<D>(*base.GetNthChannel(n), sigma);
      if (level + 1 < levels) {  // the last level has the full grid
        const auto smooth = image;
        image = allocateLike<Channel>(grid);
        forEachRow(grid.GetLargestPossibleRegion(), [&](size_t, const itk::Index<D> &first) {
          sampleRow<D>(*smooth, findSources<D>(*smooth, grid, first, nullptr), 0,
                       image->GetBufferPointer() + image->ComputeOffset(first));
        });
      }
      levels_[level].PendAChannel(image);
    }
  }
}

template class MultiChannelPyramid<2>;
template class MultiChannelPyramid<3>;
