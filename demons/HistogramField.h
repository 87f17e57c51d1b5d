// Histogram fields: for every voxel a soft histogram, kept as one image (channel) for each bin.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "demons/DisplacementField.h"

// The value of a warped voxel that came from outside.
constexpr float outsideValue = std::numeric_limits<float>::max();

template <unsigned D>
class MultiChannelImage {
 public:
  using Channel = ScalarImage<D>;

  size_t GetNumberOfChannels() const { return channels_.size(); }
  Channel *GetNthChannel(size_t n) const { return channels_[n]; }

  // Channels share one spacing.
  void PendAChannel(typename Channel::Pointer channel);

  // Reads the images that a list file names, one a channel.
  void LoadFromList(const std::string &listFile);

  // One compressed file a channel: base0000.mha, base0001.mha and so on.
  void WriteToFiles(const std::string &base) const;

  // Whether all channels have one region.
  bool ConsistencyCheck() const;

  // Gives all channels the spacing, origin and direction of an image.
  void PlaceLike(const itk::ImageBase<D> &image);

  // Makes `warped` hold, at every voxel p of the displacement's grid, the channels at p + u(p),
  // interpolated linearly, or `outsideValue`. A `warped` from an earlier call for the same grid
  // is written over.
  void WarpHistogramField(const DisplacementField<D> &displacement,
                          MultiChannelImage &warped) const;

 private:
  std::vector<typename Channel::Pointer> channels_;
};
