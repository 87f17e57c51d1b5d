/*
 * Stores many-channel images sparsely and samples them at displaced positions. Each voxel keeps
 * only its run of channels between the first and the last nonzero one, and the runs of a row of
 * voxels share one RowOfRuns. Channels are appended from dense images by PendChannels, which
 * LoadFromList feeds in groups. WarpHistogramField rebuilds another image row by row through
 * SampleRow, which blends the runs around each source position. Rows are replaced in parallel, so
 * code that makes a row may write only to the row it was given.
 */
#include "registration/demons/HistogramField.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iostream>

#include "lib/image/image_files.h"
#include "lib/program/progress.h"
#include "lib/program/text_files.h"

// starts_ has one entry more than there are voxels. The last entry is open: its value index is
// already right, and its channel is filled in when the next voxel is added.
void RowOfRuns::clear() {
  starts_.assign(1, {0, 0});
  values_.clear();
}

// Zeros at both ends are trimmed, zeros in between are kept. With first 3, end 7 and values 0, 5,
// 0, 2, the stored run is 5, 0, 2 from channel 4 to 6. If all values are 0, or if first >= end,
// the voxel gets an empty run, and a null `values` is then never read.
void RowOfRuns::add(int first, int end, const float *values) {
  while (first < end && values[0] == 0) first++, values++;
  while (first < end && values[end - first - 1] == 0) end--;
  starts_.back().channel = first;
  if (first < end) values_.insert(values_.end(), values, values + (end - first));
  starts_.push_back({unsigned(values_.size()), 0});
}

// The channel -1 marks the voxel and no values are stored. Its run is therefore empty too, and
// OpenRun::combine skips it as if all channels were 0.
void RowOfRuns::addOutside() {
  starts_.back().channel = -1;
  starts_.push_back({unsigned(values_.size()), 0});
}

template <unsigned D>
MultiChannelImage<D>::MultiChannelImage(const Grid &grid, size_t channels)
    : grid_(Grid::New()), channels_(channels) {
  grid_->CopyInformation(&grid);
  grid_->SetRegions(grid.GetLargestPossibleRegion());
  const size_t width = grid.GetLargestPossibleRegion().GetSize(0);
  RowOfRuns empty;
  // Each row needs an entry for every voxel, because operator[] reads the entry of the voxel and
  // the one after it.
  for (size_t i = 0; i < width; i++) empty.add(0, 0, nullptr);
  rows_.assign(grid.GetLargestPossibleRegion().GetNumberOfPixels() / width, empty);
}

template <unsigned D>
typename MultiChannelImage<D>::Channel::Pointer MultiChannelImage<D>::GetNthChannel(
    size_t n) const {
  const auto image = allocateLike<Channel>(*grid_);
  const int channel = int(n), width = int(grid_->GetLargestPossibleRegion().GetSize(0));
  float *out = image->GetBufferPointer();
  for (const RowOfRuns &row : rows_)
    for (int i = 0; i < width; i++) {
      // For a run of channels 3 and 4 with the values 0.2 and 0.8, channel 4 reads values[1],
      // which is 0.8, and channel 5 gives 0.
      const ChannelRun run = row[i];
      *out++ = run.isOutside()                             ? outsideValue
               : channel >= run.first && channel < run.end ? run.values[channel - run.first]
                                                           : 0;
    }
  return image;
}

template <unsigned D>
void MultiChannelImage<D>::PendChannels(const std::vector<typename Channel::Pointer> &channels) {
  // The first call on an empty object takes its grid from the first channel. A different spacing
  // throws. A different region only clears consistent_: the channels are then counted but their
  // values are not stored, and later calls store nothing either. Callers find out through
  // ConsistencyCheck.
  if (channels.empty()) return;
  if (!grid_) *this = MultiChannelImage(*channels[0], 0);
  const int before = int(channels_), after = before + int(channels.size());
  for (const auto &channel : channels) {
    if (channel->GetSpacing() != grid_->GetSpacing())
      itkGenericExceptionMacro("channel " << channels_ << " has the spacing "
                                          << channel->GetSpacing() << ", the first has "
                                          << grid_->GetSpacing());
    if (channel->GetLargestPossibleRegion() != grid_->GetLargestPossibleRegion())
      consistent_ = false;
    channels_++;
  }
  if (!consistent_) return;
  const size_t width = grid_->GetLargestPossibleRegion().GetSize(0);
  MakeRows([&](const itk::Index<D> &first, RowOfRuns &row) {
    const size_t offset = grid_->ComputeOffset(first);
    // The old row stays valid while the new one is built, because MakeRows replaces it only after
    // this function returns.
    const RowOfRuns &old = GetRow(first);
    std::vector<float> values(after);
    for (size_t i = 0; i < width; i++) {
      const ChannelRun run = old[i];
      // `values` is reused for all voxels of the row, so the gap between the old run and the new
      // channels must be cleared. With 10 old channels, a run from 3 to 5 and 2 new channels, 3 to
      // 5 are copied, 6 to 9 set to 0, and 10 and 11 read from the new images. Channels below
      // `start` may hold values of earlier voxels, but are not passed on.
      const int start = run.first < run.end ? run.first : before;
      std::copy(run.values, run.values + (run.end - run.first), values.begin() + start);
      std::fill(values.begin() + std::max(start, run.end), values.begin() + before, 0.f);
      for (int n = before; n < after; n++)
        values[n] = channels[n - before]->GetBufferPointer()[offset + i];
      row.add(start, after, values.data() + start);
    }
  });
}

template <unsigned D>
void MultiChannelImage<D>::LoadFromList(const std::string &listFile) {
  const std::vector<std::string> names = ReadFileList(listFile);
  // Read as many images at a time as there are threads. Reading all at once could exhaust the
  // memory.
  const size_t group = itk::MultiThreaderBase::GetGlobalDefaultNumberOfThreads();
  for (size_t start = 0; start < names.size(); start += group) {
    const size_t count = std::min(group, names.size() - start);
    std::vector<typename Channel::Pointer> images(count);
    // A failure is kept until the names before it have been printed. The group that contains it is
    // not appended, but earlier groups already are.
    std::vector<std::exception_ptr> failures(count);
    forEach(count, [&](size_t n) {
      try {
        images[n] = readNumbers<Channel>(names[start + n]);
      } catch (...) {
        failures[n] = std::current_exception();
      }
    });
    // Print the names in the order of the list, so that the last one is the file that failed.
    for (size_t n = 0; n < count; n++) {
      std::cout << "loading file:" << names[start + n] << "..." << std::endl;
      if (failures[n]) std::rethrow_exception(failures[n]);
    }
    PendChannels(images);
  }
}

template <unsigned D>
void MultiChannelImage<D>::WriteToFiles(const std::string &base) const {
  Progress progress("writing channels", channels_);
  forEach(channels_, [&](size_t n) {
    char ending[32];
    // Numbers above 9999 simply get more digits. The buffer has room for the largest 64-bit
    // number.
    snprintf(ending, sizeof ending, "%04zu.mha", n);
    writeImage(base + ending, GetNthChannel(n), Voxels::compressed);
    progress.step();
  });
}

template <unsigned D>
void MultiChannelImage<D>::PlaceLike(const Grid &image) {
  // Only the position in space changes, not the region or the values. Copies of this object point
  // to the same grid and move with it.
  if (!grid_) return;
  grid_->SetSpacing(image.GetSpacing());
  grid_->SetOrigin(image.GetOrigin());
  grid_->SetDirection(image.GetDirection());
}

namespace {

// Interpolates a channel linearly along the first axis, then the second, then the third. Bit a of a
// corner's index is set if the corner is the farther one along axis a.
template <unsigned Axes, unsigned D>
double blend(const std::vector<OpenRun<float>> &corners, unsigned corner, int channel,
             const std::array<double, D> &share) {
  if constexpr (Axes == 0) {
    return corners[corner][channel];
  } else {
    // The last axis is blended in the outermost call. For two axes, corner values 0, 4, 8, 12 and
    // shares 0.25 and 0.5, the near side is 1, the far side is 9 and the result is 5.
    const double near = blend<Axes - 1, D>(corners, corner, channel, share);
    const double far = blend<Axes - 1, D>(corners, corner | 1 << (Axes - 1), channel, share);
    return near + (far - near) * share[Axes - 1];
  }
}

}  // namespace

template <unsigned D>
void MultiChannelImage<D>::SampleRow(const std::vector<Source<D>> &sources, RowOfRuns &row) const {
  const ptrdiff_t width = grid_->GetLargestPossibleRegion().GetSize(0);
  std::vector<OpenRun<float>> corners(1 << D, OpenRun<float>(int(channels_)));
  std::vector<float> values(channels_);
  for (const Source<D> &source : sources) {
    if (!source.inside) {
      row.addOutside();
      continue;
    }
    // The result can be nonzero only in the range that spans the runs of all corners. If all
    // corners are empty, `first` stays above `end` and an empty run is added.
    int first = int(channels_), end = 0;
    for (unsigned c = 0; c < corners.size(); c++) {
      // Bit a of c selects the step along axis a. The sum is an offset into the whole image, which
      // is split into a row and a voxel in it.
      ptrdiff_t place = source.corner;
      for (unsigned a = 0; a < D; a++) place += c >> a & 1 ? source.step[a] : 0;
      corners[c].clear();
      corners[c].combine(rows_[place / width][place % width],
                         [](float &to, float value) { to = value; });
      first = std::min(first, corners[c].first());
      end = std::max(end, corners[c].end());
    }
    for (int n = first; n < end; n++) values[n] = float(blend<D, D>(corners, 0, n, source.share));
    row.add(first, end, values.data() + first);
  }
}

template <unsigned D>
void MultiChannelImage<D>::WarpHistogramField(const DisplacementField<D> &displacement,
                                              MultiChannelImage &warped) const {
  // A new object has 0 channels and gets the grid of the displacement field here. `warped` must
  // not be this image, whose rows are read while those of `warped` are replaced.
  if (warped.channels_ != channels_) warped = MultiChannelImage(displacement, channels_);
  warped.MakeRows([&](const itk::Index<D> &first, RowOfRuns &row) {
    SampleRow(findSources<D>(*grid_, displacement, first, &displacement), row);
  });
}

// The member functions are defined in this source file, so other files can link only to the
// dimensions listed here.
template class MultiChannelImage<2>;
template class MultiChannelImage<3>;
