// Adds up the parts of a slice that were labelled by separate runs.
#include <algorithm>

#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp("For slice 1 in 2 parts, reads ProbMapSlicePrefix_S1_T2_Part1.img and so on");
  requireArguments(
      argc, argv, 4,
      "Missing Parameters \nUsage: %s ProbMapSlicePrefix SliceID NumberofDivisions OutputName\n");
  const int slice = toInteger(argv[2]), parts = toInteger(argv[3]);
  guarded({}, [&] {
    // The names must match those that Run::mapFile in vote.cpp gives to the results of divided
    // runs.
    const auto partName = [&](int part) {
      return argv[1] + ("_S" + std::to_string(slice)) + "_T" + std::to_string(parts) + "_Part" +
             std::to_string(part) + ".img";
    };
    // Keeps only the grid of part 1; its values are read in the loop, like those of the other
    // parts.
    const ImageGrid<2> grid = readFloatImage<2>(partName(1));
    FloatImage<2> sum(grid);
    // Each part holds votes for its own rows, so adding the parts joins the rows. A pixel that is
    // NaN in one part stays NaN in the sum.
    for (int p = 1; p <= parts; p++) {
      const FloatImage<2> part = readFloatImageLike(partName(p), partName(1), grid);
      std::transform(sum.voxels.begin(), sum.voxels.end(), part.voxels.begin(), sum.voxels.begin(),
                     std::plus<float>());
    }
    writeFloatImage(argv[4], sum);
  });
  return 0;
}
