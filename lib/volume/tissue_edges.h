// The labels of segmented brain volumes, and the boundaries between their tissues.
#pragma once

#include <string>

#include "lib/volume/neighbourhood.h"

namespace tissue {
enum Label : unsigned char {
  background = 0,
  fluid = 10,
  ventricle = 50,
  greyMatter = 150,
  whiteMatter = 250
};
constexpr char expectedLabels[] =
    "the volumes must have one byte per voxel, with the labels 250 (white matter), 150 (grey "
    "matter), 50 (ventricles), 10 (CSF) and 0 (background)";
// Codes of boundary voxels. All other voxels are 0.
enum Edge : unsigned char {
  whiteNextToGrey = 255,
  whiteNextToVentricle = 180,
  greyNextToFluid = 120,  // or to background
  greyNextToVentricle = 100
};
}  // namespace tissue

// Prints a warning if no voxel has the label of this structure.
void warnWithoutLabel(const std::string &path, const Volume<unsigned char> &labels, int label,
                      const char *structure);
// The same if hardly any voxel is white matter, grey matter or ventricle, as in a scan.
void warnWithoutTissue(const std::string &path, const Volume<unsigned char> &labels);

// Returns the code of the tissue boundary at a voxel, or 0.
struct BoundaryCode {
  unsigned char greyNextToVentricle = tissue::greyNextToVentricle;

  unsigned char operator()(unsigned char label, const FaceNeighbours &neighbours) const;
};

// Replaces the labels with boundary codes.
void Get_WMedge_GmVnEdge_FromSegmentedImg(Volume<unsigned char> &labels);
