/*
 * Keeps several images as the channels of one image, and loads, writes, places and warps them
 * together. PendAChannel compares only the spacing, and loading does not compare sizes, so callers
 * should use ConsistencyCheck before warping. WarpHistogramField depends on equal grids, because
 * it finds source positions in the first channel and uses them for all.
 */
#include "demons/HistogramField.h"

#include <cstdio>
#include <fstream>
#include <iostream>

#include "libimage/image_files.h"
#include "libvolume/file_list.h"

// Stores the pointer, not a copy, so a later PlaceLike also changes the caller's image.
template <unsigned D>
void MultiChannelImage<D>::PendAChannel(typename Channel::Pointer channel) {
  if (!channels_.empty() && channel->GetSpacing() != channels_[0]->GetSpacing())
    itkGenericExceptionMacro("channel " << channels_.size() << " has the spacing "
                                        << channel->GetSpacing() << ", the first has "
                                        << channels_[0]->GetSpacing());
  channels_.push_back(channel);
}

// Adds to the channels that are already there. Each image and each exception has its own slot, so
// the reads do not depend on each other, and channels are added in list order.
template <unsigned D>
void MultiChannelImage<D>::LoadFromList(const std::string &listFile) {
  const std::vector<std::string> names = ReadFileList(listFile);
  std::vector<typename Channel::Pointer> images(names.size());
  std::vector<std::exception_ptr> failures(names.size());
  forEach(names.size(), [&](size_t n) {
    try {
      images[n] = readNumbers<Channel>(names[n]);
    } catch (...) {
      failures[n] = std::current_exception();
    }
  });
  // Reported in the order of the list: the last line names the file at fault.
  for (size_t n = 0; n < names.size(); n++) {
    std::cout << "loading file:" << names[n] << "..." << std::endl;
    if (failures[n]) std::rethrow_exception(failures[n]);
    PendAChannel(images[n]);
  }
}

template <unsigned D>
void MultiChannelImage<D>::WriteToFiles(const std::string &base) const {
  forEach(channels_.size(), [&](size_t n) {
    char ending[32];
    snprintf(ending, sizeof ending, "%04zu.mha", n);
    writeImage(base + ending, channels_[n]);
  });
}

// Compares start index and size, not the spacing. Without channels the result is true.
template <unsigned D>
bool MultiChannelImage<D>::ConsistencyCheck() const {
  for (const auto &channel : channels_)
    if (channel->GetLargestPossibleRegion() != channels_[0]->GetLargestPossibleRegion())
      return false;
  return true;
}

template <unsigned D>
void MultiChannelImage<D>::PlaceLike(const itk::ImageBase<D> &image) {
  for (const auto &channel : channels_) {
    channel->SetSpacing(image.GetSpacing());
    channel->SetOrigin(image.GetOrigin());
    channel->SetDirection(image.GetDirection());
  }
}

// Needs at least one channel. `warped` is allocated only if its number of channels differs, so
// repeated calls reuse its memory; otherwise it must already have the grid of the displacement. It
// must not be this object, whose voxels are still being read.
template <unsigned D>
void MultiChannelImage<D>::WarpHistogramField(const DisplacementField<D> &displacement,
                                              MultiChannelImage &warped) const {
  if (warped.GetNumberOfChannels() != GetNumberOfChannels()) {
    warped.channels_.clear();
    for (size_t n = 0; n < GetNumberOfChannels(); n++)
      warped.channels_.push_back(allocateLike<Channel>(displacement));
  }
  forEachRow(displacement.GetLargestPossibleRegion(), [&](size_t, const itk::Index<D> &first) {
    // A voxel's source is the same for all channels: found once, then channel after channel.
    const std::vector<Source<D>> sources =
        findSources<D>(*channels_[0], displacement, first, &displacement);
    for (size_t n = 0; n < channels_.size(); n++)
      sampleRow<D>(*channels_[n], sources, outsideValue,
                   warped.channels_[n]->GetBufferPointer() + displacement.ComputeOffset(first));
  });
}

// The member templates are defined in this source file, so other files can only link to the
// dimensions instantiated here.
template class MultiChannelImage<2>;
template class MultiChannelImage<3>;
