// Aligns one volume to another by centre and principal axes.
#include "fields/moment_pose.h"

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(argc, argv, settings,
                  {'t', "use only voxels brighter than this", &settings.rules.threshold},
                  slicesOf256);
  printf("threshold=%d\n", settings.rules.threshold);
  return alignByMoments(argv + 1, settings);
}
