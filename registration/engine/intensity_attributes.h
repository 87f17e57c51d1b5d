// The attributes of grey-level volumes: statistics of the values in a ball around each voxel, and
// edge strengths; and the thresholds that make a wanted share of the voxels drive a registration.
//
// The frames of a series are described together.
#pragma once

#include <cstdlib>
#include <string>

#include "lib/volume/byte_values.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/similarity.h"
#include "registration/engine/tissue_attributes.h"

struct IntensityAttribute {
  unsigned char grey;
  unsigned char mean, deviation, contrast;  // of the grey values in the ball
  unsigned char edge;                       // its strength
};
using IntensityFrames = AttributeFrames<IntensityAttribute>;

// What counts as an edge to most rules is that grey values vary around the voxel.
inline unsigned char edgeOf(const IntensityAttribute &a) {
  return a.deviation;
}

// Driving voxels can only match when both are on an edge or both are not, and their edges must not
// differ too much in strength, given the least similarity asked for.
inline bool sameEdgeClass(const IntensityAttribute &a, const IntensityAttribute &b) {
  return (a.edge == 0) == (b.edge == 0);
}
inline bool similarEdges(const IntensityAttribute &a, const IntensityAttribute &b,
                         float threshold) {
  return std::abs(a.edge - b.edge) < edgeDifference(threshold);
}

// Writes them under the names that the attributes of tissue have.
void WriteImgAttribute(const std::string &prefix, const Volume<IntensityAttribute> &attributes,
                       const std::string &frame = "");

struct IntensityThresholds {
  unsigned char Variance_UP = 0, CannyEdge_UP = 0, CannyMinimalRequiredEdgeValue = 0;

  // Whether a voxel drives the registration.
  bool operator()(const IntensityAttribute &a) const {
    return a.deviation > Variance_UP || a.edge > CannyEdge_UP;
  }
};
void printThresholds(const char *name, const IntensityThresholds &thresholds);
// Before an iteration, with the share of voxels that are to drive.
void printSelection(float share, const IntensityThresholds &ofModel);

// The value at which the weakest edges end that make up a share of all, 0 being no edge.
// A series is counted in double precision.
unsigned char weakestEdgeKept(const ValueCounts &strengths, float share, bool inSeries = false);

// Finds the highest threshold, not below `least`, for which the voxels above it and `others` are
// more than a share of n, and returns how many are above it.
float lowerThreshold(const ValueCounts &values, int least, float others, float n, float share,
                     unsigned char &threshold);

// Most functions leave the background out: voxels of grey value 0.
enum class Background { leftOut, counts };

// The mean, deviation and contrast of the grey values at the offsets around each voxel, but for the
// margins. The contrast is the mean of the values above the mean less that of the others. Without
// any above, it is negative and its low byte is kept; in a series it is then 0.
void describeGreyValues(Volume<IntensityAttribute> &attributes,
                        const std::vector<Fvector3d> &offsets, const Margins &margins,
                        Background background = Background::leftOut, bool inSeries = false);

// The largest of each byte outside the margins, at least 1; and the attributes scaled so that it
// becomes 255.
IntensityAttribute greatestAttributes(const IntensityFrames &frames, const Margins &margins);
void normaliseAttributes(Volume<IntensityAttribute> &attributes, const Margins &margins,
                         const IntensityAttribute &greatest,
                         Background background = Background::leftOut);

// Lowers the thresholds until more than a share of the voxels passes them: that for edges first,
// but not below the weakest edge kept.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(
    const IntensityFrames &frames, IntensityThresholds &thresholds, float share,
    Background background = Background::leftOut);

// The voxels on an edge as a share.
float CannyEdgePercentInImg(const IntensityFrames &frames,
                            Background background = Background::leftOut);
