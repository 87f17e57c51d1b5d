// Stacks the probability maps of single slices into a volume with the grid of a reference image.
#include <algorithm>

#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"

int main(int argc, char **argv) {
  printForHelp(
      "Reads ProbMapSlicePrefix_S1.img and so on, counted from 1. The result has the grid of "
      "ReferenceGroundTruth; slices outside BeginSliceID to EndSliceID, and pixels without votes, "
      "are 0. NumOfSlice has no effect");
  requireArguments(argc, argv, 6,
                   "Missing Parameters \nUsage: %s ProbMapSlicePrefix ReferenceGroundTruth "
                   "NumOfSlice BeginSliceID EndSliceID OutputName\n");
  guarded({}, [&] {
    const auto [first, last] = toSliceRange(argv[4], argv[5]);
    const ImageGrid<3> grid = readFloatImage<3>(argv[2]);
    FloatImage<3> volume(grid);
    const auto [width, height, slices] = grid.size;
    // An empty range, with first above last, passes this check: no slice is read and the volume is
    // written without any.
    if (first <= last && (first < 1 || last > slices))
      fail("Slices %d to %d were requested, but there are only %d in %s", first, last, slices,
           argv[2]);
    for (int k = first; k <= last; k++) {
      // The prefix Prob and slice 3 give Prob_S3.img.
      const std::string name = argv[1] + ("_S" + std::to_string(k)) + ".img";
      const FloatImage<2> slice = readFloatImage<2>(name);
      // A larger slice would spill into the following rows or slices, so each one is checked.
      // Smaller slices are accepted.
      if (slice.size[0] > width || slice.size[1] > height)
        fail("%s does not fit into the slices of %s", name.c_str(), argv[2]);
      // Reported for the first slice only, to avoid repeating the warning for each file.
      if (k == first && (slice.size[0] < width || slice.size[1] < height))
        warn("%s: %d x %d pixels, but the slices of %s have %d x %d", name.c_str(), slice.size[0],
             slice.size[1], argv[2], width, height);
      // Copies row by row, because the slice may be narrower than the volume; it then fills the
      // corner at column 0, row 0. With width 5 and height 4, slice 2 starts at voxel (1 * 4 + 0)
      // * 5 = 20.
      for (int y = 0; y < slice.size[1]; y++)
        std::copy_n(&slice.voxels[size_t(y) * slice.size[0]], slice.size[0],
                    &volume.voxels[(size_t(k - 1) * height + y) * width]);
    }
    writeFloatImage(argv[6], volume);
  });
  return 0;
}
