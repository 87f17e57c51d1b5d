// Histogram fields: for every voxel a soft histogram, one channel for each bin.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "registration/demons/DisplacementField.h"

// The value of a warped voxel that came from outside.
constexpr float outsideValue = std::numeric_limits<float>::max();

// A voxel's channels from the first to the last that is not 0. The others are 0.
struct ChannelRun {
  int first, end;
  const float *values;  // that of channel n is values[n - first]

  bool isOutside() const { return first < 0; }
};

// The runs of a row of voxels. A histogram fills few of its bins: so they take a tenth of the
// memory of all channels, and of the time to work on them.
class RowOfRuns {
 public:
  ChannelRun operator[](size_t voxel) const {
    const Start &start = starts_[voxel];
    const int count = starts_[voxel + 1].value - start.value;
    return {start.channel, start.channel + count, values_.data() + start.value};
  }

  void clear();
  // The next voxel, from its channels `first` to before `end`.
  void add(int first, int end, const float *values);
  void addOutside();

 private:
  struct Start {
    unsigned value;
    int channel;
  };
  std::vector<Start> starts_{{0, 0}};
  std::vector<float> values_;
};

// Channels of a voxel while it is worked on, 0 where nothing has been written.
template <class Real>
class OpenRun {
 public:
  explicit OpenRun(int channels) : values_(channels), first_(channels) {}

  int first() const { return first_; }
  int end() const { return end_; }
  const Real *begin() const { return values_.data() + first_; }
  const Real &operator[](int channel) const { return values_[channel]; }

  // Calls change(value, the run's value) for the run's channels.
  template <class Change>
  void combine(const ChannelRun &run, Change change) {
    if (run.first >= run.end) return;
    first_ = std::min(first_, run.first);
    end_ = std::max(end_, run.end);
    Real *to = values_.data() + run.first;
    for (int n = 0; n < run.end - run.first; n++) change(to[n], run.values[n]);
  }
  // Adds scale(the other's value) for its channels.
  template <class Scale>
  void addScaled(const OpenRun &other, Scale scale) {
    first_ = std::min(first_, other.first_);
    end_ = std::max(end_, other.end_);
    for (int n = other.first_; n < other.end_; n++) values_[n] += scale(other.values_[n]);
  }
  void clear() {
    if (first_ < end_) std::fill(values_.begin() + first_, values_.begin() + end_, Real(0));
    first_ = values_.size();
    end_ = 0;
  }

 private:
  std::vector<Real> values_;
  int first_, end_ = 0;
};

template <unsigned D>
class MultiChannelImage {
 public:
  using Channel = ScalarImage<D>;
  using Grid = itk::ImageBase<D>;

  MultiChannelImage() = default;
  // All channels are 0.
  MultiChannelImage(const Grid &grid, size_t channels);

  size_t GetNumberOfChannels() const { return channels_; }
  const Grid &GetGrid() const { return *grid_; }
  typename Channel::Pointer GetNthChannel(size_t n) const;

  // The row that begins at a voxel of the grid's first column.
  const RowOfRuns &GetRow(const itk::Index<D> &first) const {
    return rows_[grid_->ComputeOffset(first) / grid_->GetLargestPossibleRegion().GetSize(0)];
  }
  ChannelRun GetVoxel(const itk::Index<D> &voxel) const {
    return GetRow(voxel)[voxel[0] - grid_->GetLargestPossibleRegion().GetIndex(0)];
  }

  // Makes all rows anew, in threads: makeRow(index of its first voxel, row).
  template <class MakeRow>
  void MakeRows(MakeRow makeRow) {
    forEachRow(grid_->GetLargestPossibleRegion(), [&](size_t number, const itk::Index<D> &first) {
      // The row itself takes no more memory than it needs.
      thread_local RowOfRuns row;
      row.clear();
      makeRow(first, row);
      rows_[number] = row;
    });
  }

  // Further channels. They share one spacing.
  void PendChannels(const std::vector<typename Channel::Pointer> &channels);

  // Reads the images that a list file names, one a channel.
  void LoadFromList(const std::string &listFile);

  // One compressed file a channel: base0000.mha, base0001.mha and so on.
  void WriteToFiles(const std::string &base) const;

  // Whether all channels had one region.
  bool ConsistencyCheck() const { return consistent_; }

  // Takes the spacing, origin and direction of an image.
  void PlaceLike(const Grid &image);

  // The channels at a row of places in the grid, interpolated linearly.
  void SampleRow(const std::vector<Source<D>> &sources, RowOfRuns &row) const;

  // Makes `warped` hold, at every voxel p of the displacement's grid, the channels at p + u(p). A
  // `warped` from an earlier call for the same grid is written over.
  void WarpHistogramField(const DisplacementField<D> &displacement,
                          MultiChannelImage &warped) const;

 private:
  typename Grid::Pointer grid_;
  size_t channels_ = 0;
  bool consistent_ = true;
  std::vector<RowOfRuns> rows_;
};
