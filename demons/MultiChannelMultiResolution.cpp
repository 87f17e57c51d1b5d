#include "demons/MultiChannelMultiResolution.h"

#include <itkMultiResolutionPyramidImageFilter.h>

template <unsigned D>
MultiChannelPyramid<D>::MultiChannelPyramid(const MultiChannelImage<D> &base, unsigned levels)
    : levels_(levels) {
  using Channel = ScalarImage<D>;
  std::vector<std::vector<typename Channel::Pointer>> images(base.GetNumberOfChannels());
  // Channels side by side use the processors far better than threads within ITK's small filters.
  forEach(images.size(), [&](size_t n) {
    const auto pyramid = itk::MultiResolutionPyramidImageFilter<Channel, Channel>::New();
    pyramid->SetInput(base.GetNthChannel(n));
    pyramid->SetNumberOfLevels(levels);
    pyramid->UpdateLargestPossibleRegion();
    for (unsigned level = 0; level < levels; level++) {
      images[n].push_back(pyramid->GetOutput(level));
      images[n].back()->DisconnectPipeline();
    }
  });
  for (const auto &channel : images)
    for (unsigned level = 0; level < levels; level++) levels_[level].PendAChannel(channel[level]);
}

template class MultiChannelPyramid<2>;
template class MultiChannelPyramid<3>;
