// Splits a segmentation into two labels: each voxel gets the more probable one.
#include <algorithm>

#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"

int main(int argc, char **argv) {
  printForHelp(
      "All voxels of OverallSegmentMap above 0 are labelled, so apply a threshold to a probability "
      "map first. The results contain 0 and 255; ties go to the first label");
  requireArguments(argc, argv, 5,
                   "Missing Parameters \nUsage: %s OverallSegmentMap FirstLabelProbMap "
                   "SecondLabelProbMap OutputFirstLabelName OutputSecondLabelName\n");
  guarded({}, [&] {
    // The two probability maps are read against the grid of the first image, since the loop below
    // uses one index for all three.
    const FloatImage<3> overall = readFloatImage<3>(argv[1]),
                        first = readFloatImageLike<3>(argv[2], argv[1], overall),
                        second = readFloatImageLike<3>(argv[3], argv[1], overall);
    if (std::any_of(overall.voxels.begin(), overall.voxels.end(),
                    [](float voxel) { return voxel > 0 && voxel < 1; }))
      warn("%s: contains fractions, but all voxels above 0 are labelled", argv[1]);
    const ImageGrid<3> &grid = overall;  // only the grid, not the voxels
    FloatImage<3> firstLabel(grid), secondLabel(grid);
    // Each labelled voxel is set in exactly one result. Probabilities 0.4 and 0.4 go to the first
    // label, 0.3 and 0.4 to the second. NaN in either probability fails the comparison and selects
    // the second label; NaN in the overall map is not above 0, so that voxel is not labelled.
    for (size_t i = 0; i < overall.voxels.size(); i++)
      if (overall.voxels[i] > 0)
        (first.voxels[i] >= second.voxels[i] ? firstLabel : secondLabel).voxels[i] = 255;
    writeFloatImage(argv[4], firstLabel);
    writeFloatImage(argv[5], secondLabel);
  });
  return 0;
}
