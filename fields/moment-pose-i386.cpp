// Like moment-pose-align, but for slices of any size, and with sums of higher precision.
#include "fields/moment_pose.h"

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(
      argc, argv, settings,
      {'x', "number of rows and columns in each slice", &settings.rows, &settings.columns},
      "\n\tOnly voxels brighter than 10 are used.");
  return alignByMoments<long double>(argv + 1, settings);
}
