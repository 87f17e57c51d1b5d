/*
 * Smooths each frame with a 3x3x3 mean, then averages the absolute changes from frame to frame at
 * each voxel. All frames must have the same size, and there must be at least one.
 */
#include "toolkit/registration/motion_regions.h"

#include <cstdio>
#include <cstdlib>

Volume<unsigned char> DetectMotionRegionInCardiacSequence(
    std::vector<Volume<unsigned char>> &frames) {
  puts("\ndetect regions with motion ...\nsmoothing image ...");
  for (Volume<unsigned char> &frame : frames) {
    // The means must read the original values, not voxels already smoothed in this pass.
    const auto grey = frame.copy();
    for (int k = 1; k < grey.slices() - 1; k++)
      for (int i = 1; i < grey.rows() - 1; i++)
        for (int j = 1; j < grey.columns() - 1; j++) {
          int sum = 0;
          for (int z = k - 1; z <= k + 1; z++)
            for (int x = i - 1; x <= i + 1; x++)
              sum += grey[z][x][j - 1] + grey[z][x][j] + grey[z][x][j + 1];
          // The division drops the fraction. Voxels on the border keep their original values.
          frame[k][i][j] = sum / 27;
        }
  }
  auto motion = Volume<unsigned char>::like(frames[0]);
  const int changes = int(frames.size()) - 1;
  // With a single frame there are no changes, and the check prevents a division by 0. The values
  // 10, 14, 11 give (4 + 3) / 2 = 3.
  for (size_t i = 0; changes > 0 && i < motion.size(); i++) {
    int sum = 0;
    for (int t = 0; t < changes; t++)
      sum += std::abs(frames[t].data()[i] - frames[t + 1].data()[i]);
    motion.data()[i] = sum / changes;
  }
  return motion;
}
