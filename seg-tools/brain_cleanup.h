// What the two clean-up programs for skull-stripped brains share.
#pragma once

#include <string>
#include <vector>

#include "lib/program/command_line.h"
#include "seg-tools/mask.h"

struct BrainCleanup {
  static constexpr char sharedUsage[] =
      "\t -n <int>               : the zise defined for connection (1)\n"
      "\t -R <int>               : keep the region with the point number large than (500)\n"
      "\t -O                     : Don't output temporary results\n";

  std::string input, output;
  MaskTools tools;
  int RegionPointNum = 500;
  TemporaryResults temporary;

  // Reads the names and the options, those of the program among them.
  void readCommandLine(int argc, char **argv, const std::string &usage,
                       std::vector<Option> options);

  GreyVolume readInput(int side) const;

  // Clears the voxels that are brighter than nearly all, such as fat and skin, and returns the mean
  // of the others.
  float RemoveFatVoxel_ByCheckingHistogram(GreyVolume &volume) const;

  void removeSmallRegions(Mask &mask) { tools.region_growing(mask, 255, RegionPointNum); }
  // Holes with fewer voxels become foreground, first those closed within their slice.
  void fillHoles(Mask &mask, int minimumInSlice);
};
