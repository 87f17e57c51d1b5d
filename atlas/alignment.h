// Matches the intensities and positions of listed images to those of the first one.
#pragma once

#include "atlas/commands.h"

// Arguments of the programs that start with this alignment.
struct AlignmentArguments {
  int images, refinements, affine;
  std::string list, iterations[3];

  AlignmentArguments(int argc, char **argv);
};

struct AlignmentRules {
  const char *flirt;                      // path of flirt, which differs between the programs
  bool wholeList;                         // also read names beyond the number of images
  bool announces;                         // print a line for each image
  std::vector<std::string> results = {};  // images that the program writes later, without .img
};

// Writes the aligned images as Affine_Atlas<i>_M, i from 1, and lists them in AffineList.txt. Ends
// the program if one of the results would overwrite an input.
void alignImages(const AlignmentArguments &arguments, const AlignmentRules &rules,
                 ImageCommands &commands);
