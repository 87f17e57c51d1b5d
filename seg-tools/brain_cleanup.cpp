/*
 * Turns the command line into settings, loads the scan, and offers a brightness cut and a hole
 * filling that the cleaning programs call in between. readCommandLine has to run first: it sets
 * the input name that readInput opens and that the brightness cut uses for its intermediate file.
 * The region steps share one MaskTools object, so a plane or distance set there applies to later
 * calls too.
 */
#include "seg-tools/brain_cleanup.h"

#include <cmath>
#include <cstdio>

#include "lib/program/freed_memory.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"

void BrainCleanup::readCommandLine(int argc, char **argv, const OptionLines &own,
                                   const std::string &note) {
  letWaitingThreadsSleep(argv);
  readOptionLines(
      argc, argv, 2,
      "<input_file> <output_file>" + note +
          "\n\tThe input is a skull-stripped scan. The result is the same scan, but 0 outside the "
          "brain; the ventricles are kept.",
      joined({own,
              {{'n', "voxels up to this distance apart along an axis belong to the same region",
                &tools.nbrSize, 1},
               {'R',
                "remove regions with fewer than this many voxels, counted after an erosion by two "
                "voxels; use a larger number if large pieces remain",
                &RegionPointNum},
               {'O', "write only the result, not the intermediate steps", &temporary.areWritten,
                false}}}));
  keepFreedMemory();
  input = temporary.input = argv[1];
  output = argv[2];
}

GreyVolume BrainCleanup::readInput(int side) const {
  const std::string line(55, '-');
  printf("%s\nimage: %s ....\n%s\n", line.c_str(), input.c_str(), line.c_str());
  return ReadImg<unsigned char>(input, side, side);
}

float BrainCleanup::RemoveFatVoxel_ByCheckingHistogram(GreyVolume &volume) const {
  const ValueCounts histogram = countValues(volume);
  // One ten-thousandth of the voxels above 0, rounded down. Below 10000 such voxels this is 0, no
  // count is smaller, and nothing gets cleared.
  const int HistThreshold = (volume.size() - histogram[0]) / 10000;
  printf("HistThreshold=%d\n", HistThreshold);

  int GreyThreshold = 10000;
  // Stops at the first frequent value below 255. If 201 to 254 are rare and 200 is frequent, the
  // threshold becomes 201 and 202 to 255 are cleared.
  for (int g = 254; g >= 0 && (g ? histogram[g] : 0) < HistThreshold; g--) GreyThreshold = g;
  printf("GreyThreshold=%d\n", GreyThreshold);
  // 0 means that 255 is the only frequent value: the volume is a mask and contains no fat.
  if (GreyThreshold == 0) GreyThreshold = 255;
  for (unsigned char &grey : volume)
    if (grey > GreyThreshold) grey = 0;
  temporary.write(input + ".Removed", volume);

  long long count = 0, sum = 0;
  // The counts predate the clearing but still hold up to the threshold. The limit of 255 matters
  // when the threshold is still 10000.
  for (int g = 1; g <= std::min(GreyThreshold, 255); g++) {
    count += histogram[g];
    sum += g * histogram[g];
  }
  const float mean = count ? double(sum) / count : 0;
  double squares = 0;
  for (int g = 1; g <= std::min(GreyThreshold, 255); g++)
    squares += histogram[g] * double(g - mean) * (g - mean);
  const float deviation = count ? std::sqrt(squares / count) : 0;
  printf("mean=%f, contrast=%f  Num=%lld\n", mean, deviation / 255, count);
  return mean;
}

void BrainCleanup::fillHoles(Mask &mask, int minimumInSlice) {
  tools.GrowingOnPlan = Z_PLN;
  tools.region_growing(mask, 0, minimumInSlice);
  tools.GrowingOnPlan = ALLPLN;
  tools.region_growing(mask, 0, 9000);
}
