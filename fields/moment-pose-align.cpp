#include "fields/moment_pose.h"

namespace {

const char usage[] =
    R"(USAGE: moment-pose-align data_A data_B transformed_A
	 -g               : general case, no constraints on the directions of the principal axes
	 -T <string>      : another image file, in order to operate the same transformation on it
	 -R               : Rigid body transformation only
	                    (a head may come out turned by 180 degrees unless -B is given, too)
	 -B               : for the brain application case where the brain pose is roughly oriented!
	 -t <int>         : threshold for intensities to be focused (default:10)
)";

}  // namespace

int main(int argc, char **argv) {
  PoseSettings settings;
  readPoseOptions(argc, argv, usage, settings, {'t', &settings.rules.threshold});
  printf("threshold=%d\n", settings.rules.threshold);
  return alignByMoments<float>(argv + 1, settings);
}
