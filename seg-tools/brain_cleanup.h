// Command line and steps shared by the two programs that clean up skull-stripped brains.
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

  // Reads the file names and the options. `own` contains the options that only one of the two
  // programs has; `note` is added to the usage text.
  void readCommandLine(int argc, char **argv, const OptionLines &own, const std::string &note = "");

  GreyVolume readInput(int side) const;

  // Clears voxels that are brighter than nearly all others, such as fat and skin. Returns the mean
  // of the remaining voxels above 0.
  float RemoveFatVoxel_ByCheckingHistogram(GreyVolume &volume) const;

  void removeSmallRegions(Mask &mask) { tools.region_growing(mask, 255, RegionPointNum); }
  // Fills holes with fewer than `minimumInSlice` voxels in a slice, then 3-D holes with fewer than
  // 9000 voxels.
  void fillHoles(Mask &mask, int minimumInSlice);
};
