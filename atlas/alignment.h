// Brings the images of a list to the grey levels and the position of the first one.
#pragma once

#include "atlas/commands.h"

// What the programs that begin with this are started with.
struct AlignmentArguments {
  int images, refinements, affine;
  std::string list, iterations[3];

  AlignmentArguments(int argc, char **argv);
};

struct AlignmentRules {
  const char *flirt;                      // where each program has it
  bool wholeList;                         // also what lies behind the number of images
  bool announces;                         // every image
  std::vector<std::string> results = {};  // what the program goes on to write, without .img
};

// Leaves the images as Affine_Atlas<i>_M and their names in AffineList.txt.
void alignImages(const AlignmentArguments &arguments, const AlignmentRules &rules,
                 ImageCommands &commands);
