// The attributes of grey-level volumes: statistics of the values in a ball around each voxel, and
// edge strengths; and the thresholds that make a wanted share of the voxels drive a registration.
//
// In an ImgAttribute Tiss is the grey value, Edge the deviation in the ball, Geom its mean, VNvlm
// its contrast and CSFBG the edge strength. The frames of a series are described together; a single
// volume is a series of one.
#pragma once

#include <array>
#include <vector>

#include "lib/volume/volume.h"
#include "registration/engine/tissue_attributes.h"

using AttributeFrames = std::vector<const Volume<ImgAttribute> *>;

struct IntensityThresholds {
  unsigned char Variance_UP = 0, CannyEdge_UP = 0, CannyMinimalRequiredEdgeValue = 0;

  // Whether a voxel drives the registration.
  bool operator()(const ImgAttribute &a) const {
    return a.Edge > Variance_UP || a.CSFBG > CannyEdge_UP;
  }
};

// How often each value of a byte occurs.
using Histogram = std::array<long long, 256>;
Histogram histogramOf(const Volume<unsigned char> &bytes);

// The value at which the weakest edges end that make up a share of all, 0 being no edge.
// A series is counted in double precision.
unsigned char weakestEdgeKept(const Histogram &strengths, float share, bool inSeries = false);

// Finds the highest threshold, not below `least`, for which the voxels above it and `others` are
// more than a share of n, and returns how many are above it.
float lowerThreshold(const Histogram &values, int least, float others, float n, float share,
                     unsigned char &threshold);

// Most functions leave the background out: voxels of grey value 0.
enum class Voxels { grey, all };

// The mean, deviation and contrast of the grey values at the offsets around each voxel, but for the
// margins. The contrast is the mean of the values above the mean less that of the others. Without
// any above, it is negative and its low byte is kept; in a series it is then 0.
void describeGreyValues(Volume<ImgAttribute> &attributes, const std::vector<Fvector3d> &offsets,
                        const Margins &margins, Voxels voxels = Voxels::grey,
                        bool inSeries = false);

// The largest of each byte outside the margins, at least 1; and the attributes scaled so that it
// becomes 255.
ImgAttribute greatestAttributes(const AttributeFrames &frames, const Margins &margins);
void normaliseAttributes(Volume<ImgAttribute> &attributes, const Margins &margins,
                         const ImgAttribute &greatest, Voxels voxels = Voxels::grey);

// Lowers the thresholds until more than a share of the voxels passes them: that for edges first,
// but not below the weakest edge kept.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(const AttributeFrames &frames,
                                                           IntensityThresholds &thresholds,
                                                           float share,
                                                           Voxels voxels = Voxels::grey);

// The voxels on an edge as a share.
float CannyEdgePercentInImg(const AttributeFrames &frames, Voxels voxels = Voxels::grey);
