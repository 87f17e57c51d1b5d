// Soft histograms: each value is added to all bins near it, weighted by a Gaussian window.
#pragma once

#include <string>
#include <vector>

#include "registration/demons/HistogramField.h"

struct HistogramPara {
  float windowWidth;  // w: a bin at distance d has the weight exp(-(d / w)^2), or 0 beyond 4 w
  int nBins;
  float rangeMaximum, rangeMinimum;
};

// Computes the histogram field of images that have the same region. Channel n contains the weights
// of bin n, summed over the images. Unsuitable settings or images end the program.
MultiChannelImage<3> HistogramBuilder(const std::vector<std::string> &imageNames,
                                      const HistogramPara &para);
