// Operations on binary masks, in place. 0 is background, 255 foreground.
#pragma once

#include <climits>
#include <string>

#include "lib/program/files.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

using GreyVolume = Volume<unsigned char>;
using Mask = Volume<unsigned char>;

// Returns and prints the bounding box of the voxels that are not 0. If there are none, the box
// consists of the first voxel.
Extent FindBoundingBox(const GreyVolume &volume);

Extent wholeVolume(const Mask &mask);

// Writes a result, and warns if it contains only zeros.
void writeResult(const std::string &path, const GreyVolume &volume);
// The same, but first sets voxels of the volume to 0 if the mask is 0 there.
void writeInside(const std::string &path, GreyVolume &volume, const Mask &mask);

// Writes intermediate results, unless the user has switched them off. Ends the program if one of
// them would replace the input.
struct TemporaryResults {
  bool areWritten = true;
  std::string input;
  void write(const std::string &path, const Volume<unsigned char> &volume) const {
    if (!areWritten) return;
    keepInputs({input}, {path});
    WriteImg(path, volume);
  }
};

// Planes to which regions can be limited: those of constant row (X), column (Y) or slice (Z).
enum PlaneCode { X_PLN = 11, Y_PLN = 22, Z_PLN = 33, ALLPLN = 1658 };

struct MaskTools {
  // All operations except region_growing are limited to this box plus a margin that depends on the
  // radius. They clear the mask everywhere else.
  Extent content;
  // Slice spacing divided by voxel width. The thicker the slices, the fewer of them a neighbourhood
  // includes.
  float sliceScale = 1;

  // For region_growing: largest distance along an axis between neighbouring voxels of a region.
  int nbrSize = 1;
  // For region_growing: a PlaneCode. ALLPLN and 0 don't limit regions.
  int GrowingOnPlan = 0;
  // With Z_PLN: the last slice in which foreground regions are limited to one slice. Beyond it,
  // they are 3-D and need three times the minimum size.
  int lastSingleSlice = INT_MAX;

  // Dilation and erosion by a cross. Its arms are radius - 1 voxels long; across slices, they are
  // also limited to radius / sliceScale. The printed lines and the names of the private functions
  // wrongly call them opening and closing.
  void dilate(Mask &mask, int radius) const { OpeningOperationOnBinary3DImage(mask, radius); }
  void erode(Mask &mask, int radius) const { ClosingOperationOnBinary3DImage(mask, radius); }

  // Clears foreground voxels if less than this fraction of the box around them is foreground. The
  // second function uses a square within the slice instead of the box.
  void RemovingNoisesInBinary3DImage(Mask &mask, int radius, float fraction) const;
  void RemovingNoisesInZPlanOfBinary3DImage(Mask &mask, int radius, float fraction) const;

  // Fills background voxels if more than this fraction of the box around them is foreground. The
  // second function uses squares instead, first in planes of constant slice, then of constant row,
  // then of constant column.
  void FillConcaveRegionsInBinary3DImage(Mask &mask, int radius, float fraction) const;
  void FillConcaveRegionsInBinary3DImageBy2dViews(Mask &mask, int radius, float fraction) const;

  // Inverts connected regions of value `grey`, 0 or 255, that have fewer voxels than `minimum`.
  void region_growing(Mask &mask, unsigned char grey, int minimum) const;

 private:
  void OpeningOperationOnBinary3DImage(Mask &mask, int radius) const;
  void ClosingOperationOnBinary3DImage(Mask &mask, int radius) const;
  Extent examined(const Mask &mask, long long margin) const;
  int slicesWithin(int radius) const;
  float boxVolume(int radius) const;
};
