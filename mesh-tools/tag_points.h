// MNI tag point files: text with points in millimetres, x along columns, y against rows, z along
// slices.
#pragma once

#include "lib/program/command_line.h"

constexpr char tagHeader[] = "MNI Tag Point File\nVolumes = 1;\n\nPoints =";

// Voxel sizes and slice side, from the options -V and -X.
struct TagGrid {
  float ratioX = 0.9375, ratioY = 0.9375, ratioZ = 1.5;
  int image_size = 256;

  std::vector<Option> options(std::vector<Option> table = {}) {
    table.push_back(separatedOption<'x'>('V', &ratioX, &ratioY, &ratioZ));
    table.push_back({'X', &image_size, 1});
    return table;
  }
  // For after the options have been read.
  void check() const {
    requirePositive('V', ratioX, ratioY, ratioZ);
    printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n", ratioX, ratioY, ratioZ);
  }
};
