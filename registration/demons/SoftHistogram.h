// Soft histograms: a voxel's value counts for all bins nearby, weighted by a Gaussian window.
#pragma once

#include <string>
#include <vector>

#include "registration/demons/HistogramField.h"

struct HistogramPara {
  float windowWidth;
  int nBins;
  float rangeMaximum, rangeMinimum;
};

// The histogram field of images that share one region: channel l holds the weights of bin l, summed
// over the images. Settings and images that do not allow it end the program.
MultiChannelImage<3> HistogramBuilder(const std::vector<std::string> &imageNames,
                                      const HistogramPara &para);
