// Matches the intensities of the images in a list to the first one and, if the user asks for it,
// aligns them with it.
#pragma once

#include "atlas/commands.h"

// Arguments of the programs that begin by calling alignImages().
struct AlignmentArguments {
  int images, refinements, affine;
  std::string list, iterations[3];

  AlignmentArguments(int argc, char **argv);
};

struct AlignmentRules {
  const char *flirt;                      // path of flirt, which differs between the programs
  bool wholeList;                         // read the whole list, not just the first `images` names
  bool announces;                         // print a line for each image
  std::vector<std::string> results = {};  // images that the program writes later, without .img
};

// Writes the aligned images as Affine_Atlas<i>_M, i from 1, and lists them in AffineList.txt. Ends
// the program if one of the results would overwrite an input.
void alignImages(const AlignmentArguments &arguments, const AlignmentRules &rules,
                 ImageCommands &commands);
