#include "registration/demons/SoftHistogram.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <iostream>

#include "lib/image/image_files.h"
#include "lib/program/fail.h"

namespace {

using Image = ScalarImage<3>;

// Finds the bins around a value and their weights. Only the exponential is computed in double
// precision.
class Window {
 public:
  explicit Window(const HistogramPara &para)
      : bins_(para.nBins),
        binWidth_((para.rangeMaximum - para.rangeMinimum) / para.nBins),
        halfBin_(binWidth_ / 2),
        minimum_(para.rangeMinimum),
        radius_(4 * para.windowWidth),
        variance_(para.windowWidth * para.windowWidth) {}

  float binWidth() const { return binWidth_; }

  // The first and last bin whose centre is inside the window around a value. They can be outside
  // the histogram.
  double lowest(float value) const {
    return std::ceil((value - radius_ - minimum_ - halfBin_) / binWidth_);
  }
  double highest(float value) const {
    return std::floor((value + radius_ - minimum_ - halfBin_) / binWidth_);
  }

  // Returns the first bin, and sets `weights` to the weights of this bin and the following ones.
  int weigh(float value, std::vector<float> &weights) const {
    const int first = int(std::max(lowest(value), 0.0));
    const int last = int(std::min(highest(value), bins_ - 1.0));
    weights.clear();
    float distance = first * binWidth_ + minimum_ + halfBin_ - value;
    for (int bin = first; bin <= last; bin++, distance += binWidth_)
      weights.push_back(float(std::exp(double(-(distance * distance) / variance_))));
    return first;
  }

 private:
  int bins_;
  float binWidth_, halfBin_, minimum_, radius_, variance_;
};

// Caches the weights for recent values, because a row of voxels contains few different values.
class WeightCache {
 public:
  explicit WeightCache(const Window &window) : window_(window), entries_(256) {}

  ChannelRun find(float value) {
    uint32_t bits;
    memcpy(&bits, &value, sizeof bits);
    Entry &entry = entries_[bits * 2654435769u >> 24];
    if (entry.value != value) {
      entry.value = value;
      entry.firstBin = window_.weigh(value, entry.weights);
    }
    return {entry.firstBin, entry.firstBin + int(entry.weights.size()), entry.weights.data()};
  }

 private:
  struct Entry {
    float value = std::numeric_limits<float>::quiet_NaN();
    int firstBin = 0;
    std::vector<float> weights;
  };
  const Window &window_;
  std::vector<Entry> entries_;
};

// Prints the mean, minimum and maximum of an image. Ends the program if a voxel is not a number, or
// if the minimum or maximum is too far outside the histogram to belong to a bin.
void checkValues(const std::string &name, const Image &image, const Window &window,
                 const HistogramPara &para) {
  const float *voxels = image.GetBufferPointer();
  const size_t count = image.GetLargestPossibleRegion().GetNumberOfPixels();
  double sum = 0;
  float lowest = voxels[0], highest = voxels[0];
  for (size_t i = 0; i < count; i++) {
    if (std::isnan(voxels[i])) fail("%s: a voxel is not a number", name.c_str());
    sum += voxels[i];
    lowest = std::min(lowest, voxels[i]);
    highest = std::max(highest, voxels[i]);
  }
  const auto refuse = [&](float value, const char *place) {
    if (value < para.rangeMinimum || value > para.rangeMaximum)
      fail("%s: the value %g is %s", name.c_str(), value, place);
    fail("%s: the value %g belongs to no bin: a window width of %g is too narrow for bins %g wide",
         name.c_str(), value, para.windowWidth, window.binWidth());
  };
  if (!(window.lowest(highest) < para.nBins))
    refuse(highest, "above the range of the histogram (lower_idx<para.nBins)");
  if (!(window.highest(lowest) >= 0))
    refuse(lowest, "below the range of the histogram (upper_idx>=0)");
  std::cout << "index overflowed, current index" << image.GetLargestPossibleRegion().GetIndex()
            << "\nmean:" << float(sum / count) << ", max:" << highest << ", min:" << lowest
            << "\ntotal pixel numbers:" << count << std::endl;
}

}  // namespace

MultiChannelImage<3> HistogramBuilder(const std::vector<std::string> &imageNames,
                                      const HistogramPara &para) {
  if (para.nBins < 1) fail("option -b: a histogram with %d bins is not possible", para.nBins);
  if (!(para.windowWidth > 0))
    fail("option -w: a window width of %g is not possible", para.windowWidth);
  const Window window(para);
  if (!(double(window.binWidth()) > 1e-6))
    fail("The range %g to %g is too narrow for %d bins (delta_r>1e-6)", para.rangeMinimum,
         para.rangeMaximum, para.nBins);
  if (imageNames.empty()) fail("The list of images is empty");

  MultiChannelImage<3> field;
  for (const std::string &name : imageNames) {
    std::cout << "reading file:" << name << std::endl;
    const Image::Pointer image = readImage<Image>(name);
    const itk::ImageRegion<3> region = image->GetLargestPossibleRegion();
    if (field.GetNumberOfChannels() == 0) {
      // The spacing, origin and direction of the image are not copied: files of histogram fields
      // always have the defaults.
      const auto grid = itk::ImageBase<3>::New();
      grid->SetRegions(region);
      field = MultiChannelImage<3>(*grid, para.nBins);
      std::cout << "histogram field created and initialized to 0s" << std::endl;
    } else if (region != field.GetGrid().GetLargestPossibleRegion()) {
      fail("%s: the size of the image differs from that of the first one", name.c_str());
    }
    checkValues(name, *image, window, para);

    field.MakeRows([&](const itk::Index<3> &first, RowOfRuns &row) {
      WeightCache cache(window);
      OpenRun<float> sums(para.nBins);
      const RowOfRuns &before = field.GetRow(first);
      const float *values = image->GetBufferPointer() + image->ComputeOffset(first);
      for (size_t i = 0; i < region.GetSize(0); i++) {
        sums.clear();
        sums.combine(before[i], [](float &to, float value) { to = value; });
        sums.combine(cache.find(values[i]), [](float &to, float weight) { to += weight; });
        row.add(sums.first(), sums.end(), sums.begin());
      }
    });
  }
  return field;
}
