// What the two clean-up programs for skull-stripped brains share.
#pragma once

#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "seg-tools/mask.h"

struct BrainCleanup {
  std::string input, output;
  MaskTools tools;
  int RegionPointNum = 500;
  TemporaryResults temporary;

  // Reads the names and the options, among them the program's own. The note is for the usage text.
  void readCommandLine(int argc, char **argv, const OptionLines &own, const std::string &note = "");

  GreyVolume readInput(int side) const;

  // Clears the voxels that are brighter than nearly all, such as fat and skin, and returns the mean
  // of the others.
  float RemoveFatVoxel_ByCheckingHistogram(GreyVolume &volume) const;

  void removeSmallRegions(Mask &mask) { tools.region_growing(mask, 255, RegionPointNum); }
  // Holes with fewer voxels become foreground, first those closed within their slice.
  void fillHoles(Mask &mask, int minimumInSlice);
};
