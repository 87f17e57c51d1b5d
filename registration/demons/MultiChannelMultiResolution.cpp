#include "registration/demons/MultiChannelMultiResolution.h"

#include <itkMultiResolutionPyramidImageFilter.h>

template <unsigned D>
std::vector<LevelGrid<D>> levelGrids(const itk::ImageBase<D> &full, unsigned levels) {
  // ITK computes the grids of the levels. It needs an image for that, but the voxels need not be
  // allocated.
  using Image = ScalarImage<D>;
  const auto image = Image::New();
  image->CopyInformation(&full);
  image->SetRegions(full.GetLargestPossibleRegion());
  const auto pyramid = itk::MultiResolutionPyramidImageFilter<Image, Image>::New();
  pyramid->SetInput(image);
  pyramid->SetNumberOfLevels(levels);
  pyramid->UpdateOutputInformation();
  std::vector<LevelGrid<D>> grids;
  for (unsigned level = 0; level < levels; level++) {
    const auto grid = itk::ImageBase<D>::New();
    grid->CopyInformation(pyramid->GetOutput(level));
    grid->SetRegions(pyramid->GetOutput(level)->GetLargestPossibleRegion());
    grids.push_back({grid, pyramid->GetSchedule()[level][0]});
  }
  return grids;
}

namespace {

// Smooths all channels along one axis. After smoothing along all axes, the result equals that of
// ITK's pyramid filter for each channel, to the last bit. It is faster because channels that are 0
// are skipped.
template <unsigned D>
MultiChannelImage<D> smoothAlong(unsigned axis, const MultiChannelImage<D> &image, double sigma) {
  const std::vector<double> kernel = gaussianKernel<double>(sigma, 32);
  const int radius = int(kernel.size() / 2), channels = int(image.GetNumberOfChannels());
  const auto region = image.GetGrid().GetLargestPossibleRegion();
  const int width = int(region.GetSize(0));
  MultiChannelImage<D> result(image.GetGrid(), channels);
  result.MakeRows([&](const itk::Index<D> &first, RowOfRuns &row) {
    // Beyond the border, the value of the last voxel is repeated.
    std::vector<const RowOfRuns *> rows;
    for (int k = -radius; k <= radius; k++) {
      auto from = first;
      if (axis > 0)
        from[axis] =
            std::clamp(first[axis] + k, region.GetIndex(axis), region.GetUpperIndex()[axis]);
      rows.push_back(&image.GetRow(from));
    }
    OpenRun<double> sums(channels);
    std::vector<float> values(channels);
    for (int i = 0; i < width; i++) {
      sums.clear();
      for (int k = -radius; k <= radius; k++) {
        const int column = axis > 0 ? i : std::clamp(i + k, 0, width - 1);
        const double weight = kernel[radius + k];
        sums.combine((*rows[radius + k])[column],
                     [=](double &sum, float value) { sum += weight * value; });
      }
      std::copy(sums.begin(), sums.begin() + std::max(0, sums.end() - sums.first()),
                values.begin());
      row.add(sums.first(), sums.end(), values.data());
    }
  });
  return result;
}

}  // namespace

template <unsigned D>
MultiChannelPyramid<D>::MultiChannelPyramid(const MultiChannelImage<D> &base, unsigned levels)
    : levels_(levels) {
  if (base.GetNumberOfChannels() == 0) return;
  const auto grids = levelGrids<D>(base.GetGrid(), levels);
  for (unsigned level = 0; level < levels; level++) {
    const auto &[grid, shrinkFactor] = grids[level];
    auto smooth = smoothAlong<D>(D - 1, base, 0.5 * shrinkFactor);
    for (unsigned axis = D - 1; axis-- > 0;)
      smooth = smoothAlong<D>(axis, smooth, 0.5 * shrinkFactor);
    if (level + 1 < levels) {  // the last level has the full grid
      levels_[level] = MultiChannelImage<D>(*grid, base.GetNumberOfChannels());
      levels_[level].MakeRows([&, &grid = *grid](const itk::Index<D> &first, RowOfRuns &row) {
        smooth.SampleRow(findSources<D>(smooth.GetGrid(), grid, first, nullptr), row);
      });
    } else {
      levels_[level] = std::move(smooth);
    }
  }
}

template class MultiChannelPyramid<2>;
template class MultiChannelPyramid<3>;
template std::vector<LevelGrid<2>> levelGrids<2>(const itk::ImageBase<2> &, unsigned);
template std::vector<LevelGrid<3>> levelGrids<3>(const itk::ImageBase<3> &, unsigned);
