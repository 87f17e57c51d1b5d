#include "fields/moment_pose.h"

namespace {

const char usage[] = R"(
USAGE: moment-pose-i386 data_A data_B transformed_A [options]
	 -x <int, int>    : Image size for x and y dimension, default: x:256, y:256
	 -g               : general case, no constraints on the directions of the principal axes
	 -T <string>      : another image file, in order to operate the same transformation on it
	 -R               : Rigid body transformation only
	                    (a head may come out turned by 180 degrees unless -B is given, too)
	 -B               : for the brain application case where the brain pose is roughly oriented!

)";

}  // namespace

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(argc, argv, usage, settings, {'x', &settings.rows, &settings.columns});
  return alignByMoments<long double>(argv + 1, settings);
}
