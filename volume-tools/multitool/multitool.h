// The volume multitool: some forty operations on byte volumes. Every option runs its operation at
// once on the input file, so of several that write a volume the last one's result remains.
#pragma once

#include <string>

#include "lib/volume/plane_edges.h"

// What the two builds of the program differ in.
struct MultitoolBuild {
  bool hasOffsetAndProbe;  // options -F and -T
  bool hasSeparateSides;   // -x takes rows and columns, and -S no side of its own
  bool hasFocus;           // -p smooths above a given intensity, else above 0
  bool showsRows;          // as lines, else dots
  bool showsSizes;
  float levelFactor;  // of -L
  const char *reflectHeading;
  PlaneLog edgeLog;  // of -k
  const char *edgeGap = "\n\n";
};

using ByteVolume = Volume<unsigned char>;

struct Tool {
  const MultitoolBuild &build;
  std::string input, output;
  int rows = 256, columns = 256;  // of the slices, for the options that follow -x

  long noiseSeed = -1;

  // What options keep for later ones.
  float sigma = 1;
  int smoothTimes = 1, focus = 0;
  int pickedValue = 50, variation = 10;
  float scaleRatio = 1;
  bool scalesAtEnd = false;  // -d runs after all other options
};

int runMultitool(int argc, char **argv, const MultitoolBuild &build);
