// The command line of the volume calculator. It is the same for all voxel types.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/vectors.h"

// The numbers are printed with -v.
enum class Operation {
  scaledDifference = -1,
  none = 0,
  maximum = 1,
  replace = 2,
  mask = 3,
  keepLabels = 4,
  keepWherePositive = 5,
  empty = 6,
  fillHoles = 7,
  changeSliceCount = 8,
  reverseIntensity = 9,
  maskValue = 10,
  threshold = 11,
  shift = 12,
  pad = 13,
  scaleIntensity = 14,
  cut = 15,
  pickSlices = 16,
  fillZeros = 17,
  subtractAbove = 18,
  merge = 19,
  reorient = 20,
  flip = 21,
  deleteLabel = 22,
  equalise = 24,
  correctBias = 25,
  relativeDifference = 26,
  meanUnderMask = 27,
  smooth = 28,
  clearNearMaximum = 29,
};

struct Settings {
  std::string original, partner, output;
  int rows = 256, columns = 256, slices = 124;
  bool slicesGiven = false;
  bool swapBytes = false;
  bool verbose = false;
  Operation operation = Operation::none;

  // Parameters of the operations. They keep their values if a later option selects another
  // operation.
  int sliceCount = 0;  // number of output slices; 0: as many as in the input
  int maskMode = 0;
  int valueToMask = -1, maskedValue = 0;
  int lowThreshold = 0, highThreshold = 0, lowerValue = 0, middleValue = -1, higherValue = 0;
  std::vector<int> labels;
  int deletedLabel = -1;
  int subtrahend = 0;
  float differenceScale = 1, ageDifference = 1;
  char shiftDirection = 0;
  int shiftAmount = 0;
  int padRows = 0, padColumns = 0;
  int cutRows = 0, cutColumns = 0, cutRowOffset = 0, cutColumnOffset = 0;
  int pickLow = 0, pickHigh = 124, pickStep = 1;
  std::string orientation;
  int flipCode = -1;
  Fvector3d voxelSize = {0.9375f, 0.9375f, 1.5f};
  float smoothingWidth = 0;
  float intensityScale = 0;
};

// An invalid command line prints the short usage text. --help prints the full one, and so does
// option -1 if `hasFullUsage` is set.
Settings readSettings(int argc, char **argv, bool hasFullUsage);
