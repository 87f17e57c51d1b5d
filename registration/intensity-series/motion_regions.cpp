/*
 * Smooths the Tiss values of the caller's frames in place with a 3x3x3 mean, then returns each
 * voxel's mean absolute change between consecutive frames.
 */
#include "registration/intensity-series/motion_regions.h"

#include <cstdio>
#include <cstdlib>

#include "registration/engine/attribute_bytes.h"

Volume<unsigned char> DetectMotionRegionInCardiacSequence(
    std::vector<Volume<ImgAttribute>> &frames) {
  puts("\ndetect regions with motion ...\nsmoothing image ...");
  for (Volume<ImgAttribute> &frame : frames) {
    const auto grey = byteOf(frame, &ImgAttribute::Tiss);
    // Border voxels lack a full neighbourhood and keep their values.
    for (int k = 1; k < grey.slices() - 1; k++)
      for (int i = 1; i < grey.rows() - 1; i++)
        for (int j = 1; j < grey.columns() - 1; j++) {
          int sum = 0;
          for (int z = k - 1; z <= k + 1; z++)
            for (int x = i - 1; x <= i + 1; x++)
              sum += grey[z][x][j - 1] + grey[z][x][j] + grey[z][x][j + 1];
          frame[k][i][j].Tiss = sum / 27;
        }
  }
  auto motion = Volume<unsigned char>::like(frames[0]);
  const int changes = int(frames.size()) - 1;
  // With a single frame, `changes` is 0 and skipping the loop avoids a division by zero.
  for (size_t i = 0; changes > 0 && i < motion.size(); i++) {
    int sum = 0;
    for (int t = 0; t < changes; t++)
      sum += std::abs(frames[t].data()[i].Tiss - frames[t + 1].data()[i].Tiss);
    // Rounds down: values 10, 14, 11 give (4 + 3) / 2 = 3.
    motion.data()[i] = sum / changes;
  }
  return motion;
}
