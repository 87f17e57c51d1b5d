// Like moment-pose-align, but for slices of any size.
#include "fields/moment_pose.h"

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(
      argc, argv, settings,
      {'x', "number of rows and columns in each slice", &settings.rows, &settings.columns},
      "\n\tOnly voxels brighter than 10 are used.");
  return alignByMoments(argv + 1, settings);
}
