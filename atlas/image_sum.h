// Adds up image files while holding only one of them in memory at a time.
#pragma once

#include "lib/image/float_image.h"

class ImageSum {
 public:
  // Reads an image, replaces every voxel of the sum with rule(image, sum) and returns the image.
  // The sum takes its grid from the first image, and all others must have the same size.
  template <class Rule>
  FloatImage<3> add(const std::string &name, Rule rule) {
    FloatImage<3> image =
        first_.empty() ? readFloatImage<3>(name) : readFloatImageLike<3>(name, first_, sum_);
    if (first_.empty()) {
      first_ = name;
      sum_ = FloatImage<3>(ImageGrid<3>(image));
    }
    for (size_t i = 0; i < image.voxels.size(); i++)
      sum_.voxels[i] = rule(image.voxels[i], sum_.voxels[i]);
    return image;
  }
  // Adds the image, multiplied by its weight. If the weights add up to 1, the sum is the weighted
  // mean.
  FloatImage<3> addWeighted(const std::string &name, double weight) {
    return add(name, [=](float image, float sum) { return float(image * weight + sum); });
  }

  FloatImage<3> &image() { return sum_; }

 private:
  std::string first_;
  FloatImage<3> sum_;
};
