// Binary masks, changed in place: 0 is background, 255 foreground.
#pragma once

#include <climits>
#include <string>

#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"

using GreyVolume = Volume<unsigned char>;
using Mask = Volume<unsigned char>;

// The box of the voxels that are not 0; (0,0) on every axis when there are none.
Extent FindBoundingBox(const GreyVolume &volume);

Extent wholeVolume(const Mask &mask);

// Clears the volume where the mask is 0.
void clearOutside(GreyVolume &volume, const Mask &mask);

// Writes the steps on the way to a result, unless that is switched off.
struct TemporaryResults {
  bool areWritten = true;
  void write(const std::string &path, const Volume<unsigned char> &volume) const {
    if (areWritten) WriteImg(path, volume);
  }
};

enum PlaneCode { X_PLN = 11, Y_PLN = 22, Z_PLN = 33, ALLPLN = 1658 };

struct MaskTools {
  // All routines but region_growing examine only this box, grown by the reach of the radius, and
  // clear the mask outside.
  Extent content;
  // The distance of slices in pixels. Neighbourhoods take fewer slices in proportion.
  float sliceScale = 1;

  // How far region_growing looks for the next voxel, and the planes in which it stays.
  int nbrSize = 1;
  int GrowingOnPlan = 0;
  // Foreground that is grown within slices joins them behind this one, and must be thrice as large
  // there.
  int lastSingleSlice = INT_MAX;

  // By a cross with arms of radius - 1 voxels. The printed lines call the first an opening and the
  // second a closing, as the routines behind them do.
  void dilate(Mask &mask, int radius) const { OpeningOperationOnBinary3DImage(mask, radius); }
  void erode(Mask &mask, int radius) const { ClosingOperationOnBinary3DImage(mask, radius); }

  // Foreground stays where it fills at least this fraction of the box around it.
  void RemovingNoisesInBinary3DImage(Mask &mask, int radius, float fraction) const;
  void RemovingNoisesInZPlanOfBinary3DImage(Mask &mask, int radius, float fraction) const;

  // Background becomes foreground where foreground fills more than this fraction of the box around
  // it, or of a square in the planes of one axis after the other.
  void FillConcaveRegionsInBinary3DImage(Mask &mask, int radius, float fraction) const;
  void FillConcaveRegionsInBinary3DImageBy2dViews(Mask &mask, int radius, float fraction) const;

  // Regions of the grey value with fewer voxels than the minimum get its complement.
  void region_growing(Mask &mask, unsigned char grey, int minimum) const;

 private:
  void OpeningOperationOnBinary3DImage(Mask &mask, int radius) const;
  void ClosingOperationOnBinary3DImage(Mask &mask, int radius) const;
  Extent examined(const Mask &mask, long long margin) const;
  int slicesWithin(int radius) const;
  float boxVolume(int radius) const;
};
