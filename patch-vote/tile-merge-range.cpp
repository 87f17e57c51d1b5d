/*
 * Runs tile-merge-plane once for each slice of a range, so that every slice gets its own merged
 * file.
 */
#include "lib/program/arguments.h"
#include "lib/program/command_table.h"

int main(int argc, char **argv) {
  printForHelp(
      "For slices in 2 parts, reads ProbMapSlicePrefix_S1_T2_Part1.img and so on. The results are "
      "OutputNamePrefix_S1.img and so on");
  requireArguments(argc, argv, 5,
                   "Missing Parameters \nUsage: %s ProbMapSlicePrefix LowerSliceID UpperSliceID "
                   "NumberofDivisions OutputNamePrefix\n");
  const auto [first, last] = toSliceRange(argv[2], argv[3]);
  // Here parts is the prefix of the files and N the number of parts. With output Out, slice 3 is
  // written to Out_S3.img.
  runSteps(
      {{"", {count("i", first, last)}, {{"tile-merge-plane <parts> <i> <N> <output>_S<i>.img"}}}},
      {{"parts", argv[1]}, {"N", argv[4]}, {"output", argv[5]}});
}
