// The volume multitool: some forty operations on byte volumes. Each option runs its operation on
// the input file immediately; only -d waits until all options have been read. If several options
// write a volume, only the last result is kept.
#pragma once

#include <string>

#include "lib/volume/plane_edges.h"

// Differences between volume-multitool and volume-multitool-i386.
struct MultitoolBuild {
  bool hasOffsetAndProbe;  // options -F and -T
  bool hasSeparateSides;   // -x sets rows and columns separately; -S has no size of its own
  bool hasFocus;           // -p smooths above a given intensity; false: above 0
  bool showsRows;          // progress as one line per row; false: as dots
  bool showsSizes;         // prints image sizes
  float levelFactor;       // factor of -L
  const char *reflectHeading;
  PlaneLog edgeLog;  // what option -k prints
  const char *edgeGap = "\n\n";
};

using ByteVolume = Volume<unsigned char>;

struct Tool {
  const MultitoolBuild &build;
  std::string input, output;
  int rows = 256, columns = 256;  // of the slices; -x changes them for all later options

  long noiseSeed = -1;

  // Values that one option stores and later ones use.
  float sigma = 1;
  int smoothTimes = 1, focus = 0;
  int pickedValue = 50, variation = 10;
  float scaleRatio = 1;
  bool scalesAtEnd = false;  // set by -d, which runs after all other options
};

int runMultitool(int argc, char **argv, const MultitoolBuild &build);
