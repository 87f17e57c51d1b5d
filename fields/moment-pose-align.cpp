#include "fields/moment_pose.h"

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(argc, argv, settings,
                  {'t', "voxels brighter than this count", &settings.rules.threshold},
                  "\n\tSlices have 256 x 256 voxels.");
  printf("threshold=%d\n", settings.rules.threshold);
  return alignByMoments<float>(argv + 1, settings);
}
