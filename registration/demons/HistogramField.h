// Histogram fields: images with one channel per histogram bin, so that every voxel has a soft
// histogram.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "registration/demons/DisplacementField.h"

// The value given to warped voxels that come from outside the image.
constexpr float outsideValue = std::numeric_limits<float>::max();

// A voxel's channels from the first to the last one that is not 0. All other channels are 0.
struct ChannelRun {
  int first, end;       // `end` is one past the last channel
  const float *values;  // channel n has values[n - first]

  bool isOutside() const { return first < 0; }
};

// The channel runs of a row of voxels. Most bins of a histogram are empty, so runs take about a
// tenth of the memory and time that storing all channels would take.
class RowOfRuns {
 public:
  ChannelRun operator[](size_t voxel) const {
    const Start &start = starts_[voxel];
    const int count = starts_[voxel + 1].value - start.value;
    return {start.channel, start.channel + count, values_.data() + start.value};
  }

  void clear();
  // Appends a voxel with the given values for the channels from `first` to end - 1.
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

// A buffer for the channels of one voxel during computations. Channels that have not been written
// are 0.
template <class Real>
class OpenRun {
 public:
  explicit OpenRun(int channels) : values_(channels), first_(channels) {}

  int first() const { return first_; }
  int end() const { return end_; }
  const Real *begin() const { return values_.data() + first_; }
  const Real &operator[](int channel) const { return values_[channel]; }

  // Calls change(own value, value in `run`) for every channel of the run.
  template <class Change>
  void combine(const ChannelRun &run, Change change) {
    if (run.first >= run.end) return;
    first_ = std::min(first_, run.first);
    end_ = std::max(end_, run.end);
    Real *to = values_.data() + run.first;
    for (int n = 0; n < run.end - run.first; n++) change(to[n], run.values[n]);
  }
  // For every channel of `other`, adds scale(value in `other`) to the same channel here.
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
  // Creates an image whose channels are all 0.
  MultiChannelImage(const Grid &grid, size_t channels);

  size_t GetNumberOfChannels() const { return channels_; }
  const Grid &GetGrid() const { return *grid_; }
  typename Channel::Pointer GetNthChannel(size_t n) const;

  // The row whose first voxel has this index.
  const RowOfRuns &GetRow(const itk::Index<D> &first) const {
    return rows_[grid_->ComputeOffset(first) / grid_->GetLargestPossibleRegion().GetSize(0)];
  }
  ChannelRun GetVoxel(const itk::Index<D> &voxel) const {
    return GetRow(voxel)[voxel[0] - grid_->GetLargestPossibleRegion().GetIndex(0)];
  }

  // Replaces all rows, in parallel. makeRow(index of the first voxel, row) fills an empty row.
  template <class MakeRow>
  void MakeRows(MakeRow makeRow) {
    forEachRow(grid_->GetLargestPossibleRegion(), [&](size_t number, const itk::Index<D> &first) {
      // `row` keeps its memory for the next call. The copy in rows_ allocates only as much as it
      // needs.
      thread_local RowOfRuns row;
      row.clear();
      makeRow(first, row);
      rows_[number] = row;
    });
  }

  // Appends channels, which must all have the same spacing.
  void PendChannels(const std::vector<typename Channel::Pointer> &channels);

  // Appends the images named in a list file as channels.
  void LoadFromList(const std::string &listFile);

  // Writes one compressed file per channel: base0000.mha, base0001.mha and so on.
  void WriteToFiles(const std::string &base) const;

  // Whether all appended channels had the same region.
  bool ConsistencyCheck() const { return consistent_; }

  // Copies the spacing, origin and direction from an image.
  void PlaceLike(const Grid &image);

  // Appends the channels at the given positions to a row, interpolated linearly.
  void SampleRow(const std::vector<Source<D>> &sources, RowOfRuns &row) const;

  // Sets `warped` to the channels at p + u(p), for every voxel p of the displacement field u.
  // `warped` must be a new object or the result of an earlier call for the same grid, whose memory
  // is then reused.
  void WarpHistogramField(const DisplacementField<D> &displacement,
                          MultiChannelImage &warped) const;

 private:
  typename Grid::Pointer grid_;
  size_t channels_ = 0;
  bool consistent_ = true;
  std::vector<RowOfRuns> rows_;
};
