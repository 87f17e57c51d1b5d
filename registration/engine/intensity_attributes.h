// Attributes of grey-level volumes: statistics of the values in a ball around each voxel, and edge
// strengths. Thresholds select a given share of the voxels to drive the registration.
//
// The frames of a series share their maxima and thresholds.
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
  unsigned char edge;                       // edge strength, 0 off edges
};
using IntensityFrames = AttributeFrames<IntensityAttribute>;

// Most rules take the deviation around the voxel for the edge strength.
inline unsigned char edgeOf(const IntensityAttribute &a) {
  return a.deviation;
}

// Driving voxels match only if both or neither are on an edge, and if their edge strengths differ
// by less than the minimum similarity allows.
inline bool sameEdgeClass(const IntensityAttribute &a, const IntensityAttribute &b) {
  return (a.edge == 0) == (b.edge == 0);
}
inline bool similarEdges(const IntensityAttribute &a, const IntensityAttribute &b,
                         float threshold) {
  return std::abs(a.edge - b.edge) < edgeDifference(threshold);
}

// Writes the attributes to files named like those of tissue attributes.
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
// Printed before an iteration. `share` is the share of voxels to select.
void printSelection(float share, const IntensityThresholds &ofModel);

// The edge strength up to which this share of the edge voxels lies. Strength 0 is no edge. A series
// is counted in double precision.
unsigned char weakestEdgeKept(const ValueCounts &strengths, float share, bool inSeries = false);

// Sets the highest threshold, at least `least`, for which the voxels above it and `others` together
// exceed share * n. Returns the number of voxels above it.
float lowerThreshold(const ValueCounts &values, int least, float others, float n, float share,
                     unsigned char &threshold);

// Most functions ignore the background: voxels of grey value 0.
enum class Background { leftOut, counts };

// Computes the mean, deviation and contrast of the grey values at the offsets around each voxel,
// except in the margins. The contrast is the mean of the values above the mean minus that of the
// others. If there are none above, it is negative: a series stores 0, a pair the low byte.
void describeGreyValues(Volume<IntensityAttribute> &attributes,
                        const std::vector<Fvector3d> &offsets, const Margins &margins,
                        Background background = Background::leftOut, bool inSeries = false);

// The maximum of each attribute outside the margins, at least 1. normaliseAttributes scales it to
// 255.
IntensityAttribute greatestAttributes(const IntensityFrames &frames, const Margins &margins);
void normaliseAttributes(Volume<IntensityAttribute> &attributes, const Margins &margins,
                         const IntensityAttribute &greatest,
                         Background background = Background::leftOut);

// Lowers the thresholds until more than this share of the voxels exceeds them: first that of edges,
// down to CannyMinimalRequiredEdgeValue, then that of the deviation.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(
    const IntensityFrames &frames, IntensityThresholds &thresholds, float share,
    Background background = Background::leftOut);

// The share of voxels that lie on an edge.
float CannyEdgePercentInImg(const IntensityFrames &frames,
                            Background background = Background::leftOut);
