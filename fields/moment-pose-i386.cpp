#include "fields/moment_pose.h"

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(argc, argv, settings,
                  {'x', "rows and columns of a slice", &settings.rows, &settings.columns});
  return alignByMoments<long double>(argv + 1, settings);
}
