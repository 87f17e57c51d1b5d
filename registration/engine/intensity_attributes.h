// Attributes of grey-level volumes: statistics of the intensities in a ball around each voxel, and
// edge strengths. Thresholds on the attributes select a given fraction of the voxels as driving
// voxels.
//
// All frames of a series are normalised by the same maxima and have the same thresholds.
#pragma once

#include <cstdlib>
#include <string>

#include "lib/volume/byte_values.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/similarity.h"
#include "registration/engine/tissue_attributes.h"

struct IntensityAttribute {
  unsigned char grey;                       // the voxel's intensity
  unsigned char mean, deviation, contrast;  // of the intensities in the ball around the voxel
  unsigned char edge;                       // edge strength; 0 if the voxel is not on an edge
};
using IntensityFrames = AttributeFrames<IntensityAttribute>;

// Functions that call edgeOf() use the local standard deviation as the edge strength of grey-level
// volumes, not the member `edge`.
inline unsigned char edgeOf(const IntensityAttribute &a) {
  return a.deviation;
}

// Conditions that most programs set for two driving voxels to match: both or neither are on an
// edge, and their edge strengths are similar. How much the strengths may differ depends on the
// minimum similarity.
inline bool sameEdgeClass(const IntensityAttribute &a, const IntensityAttribute &b) {
  return (a.edge == 0) == (b.edge == 0);
}
inline bool similarEdges(const IntensityAttribute &a, const IntensityAttribute &b,
                         float threshold) {
  return std::abs(a.edge - b.edge) < edgeDifference(threshold);
}

// Writes the attributes to files with the same names as the files of tissue attributes.
void WriteImgAttribute(const std::string &prefix, const Volume<IntensityAttribute> &attributes,
                       const std::string &frame = "");

// Thresholds for the local standard deviation and the edge strength. CannyMinimalRequiredEdgeValue
// is the lower limit for CannyEdge_UP.
struct IntensityThresholds {
  unsigned char Variance_UP = 0, CannyEdge_UP = 0, CannyMinimalRequiredEdgeValue = 0;

  // Whether the voxel is a driving voxel.
  bool operator()(const IntensityAttribute &a) const {
    return a.deviation > Variance_UP || a.edge > CannyEdge_UP;
  }
};
void printThresholds(const char *name, const IntensityThresholds &thresholds);
// Prints the fraction of voxels to select as driving voxels, and the model's thresholds for them.
void printSelection(float share, const IntensityThresholds &ofModel);

// Returns the quantile `share` of the edge strengths. Voxels of strength 0 are not edge voxels and
// are left out. Computed in double precision for a series, otherwise in single precision.
unsigned char weakestEdgeKept(const ValueCounts &strengths, float share, bool inSeries = false);

// Lowers `threshold` from 254 until the number of voxels above it plus `others` exceeds share * n,
// or until it reaches `least`. Returns the number of voxels above the threshold.
float lowerThreshold(const ValueCounts &values, int least, float others, float n, float share,
                     unsigned char &threshold);

// Whether the background (voxels of intensity 0) is left out or treated like other voxels.
enum class Background { leftOut, counts };

// Computes the mean, standard deviation and contrast of the intensities at the given offsets around
// each voxel, except in the margins. With Background::leftOut, background voxels get no
// statistics, but are still included in those of their neighbours.
//
// The contrast is the mean of the intensities above the average minus the mean of the others. If no
// intensity is above the average, the contrast is minus the average: a series then stores 0, a pair
// the low byte.
void describeGreyValues(Volume<IntensityAttribute> &attributes,
                        const std::vector<Fvector3d> &offsets, const Margins &margins,
                        Background background = Background::leftOut, bool inSeries = false);

// The maximum of each attribute outside the margins and the background, at least 1.
// normaliseAttributes scales the attributes so that this maximum becomes 255.
IntensityAttribute greatestAttributes(const IntensityFrames &frames, const Margins &margins);
void normaliseAttributes(Volume<IntensityAttribute> &attributes, const Margins &margins,
                         const IntensityAttribute &greatest,
                         Background background = Background::leftOut);

// Lowers the thresholds until more than the fraction `share` of the voxels is selected. The
// threshold for edges is lowered first, but not below CannyMinimalRequiredEdgeValue. If that is not
// enough, the threshold for the standard deviation is lowered as well.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(
    const IntensityFrames &frames, IntensityThresholds &thresholds, float share,
    Background background = Background::leftOut);

// The number of edge voxels, divided by the number of all voxels or of those outside the
// background.
float CannyEdgePercentInImg(const IntensityFrames &frames,
                            Background background = Background::leftOut);
