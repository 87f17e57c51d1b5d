// MNI tag point files: text with points in millimetres, x along columns, y against rows, z along
// slices.
#pragma once

#include "lib/program/option_lines.h"

constexpr char tagHeader[] = "MNI Tag Point File\nVolumes = 1;\n\nPoints =";

// Voxel sizes and slice side, from the options -V and -X.
struct TagGrid {
  float ratioX = 0.9375, ratioY = 0.9375, ratioZ = 1.5;
  int image_size = 256;

  OptionLines options() {
    return {{Option('V', numbersFor<'x'>('V', 3, &ratioX, &ratioY, &ratioZ)),
             "voxel size in millimetres: width, height, slice distance",
             {"<float>x<float>x<float>", "0.9375x0.9375x1.5"}},
            {'X', "side of the slices, in voxels", &image_size}};
  }
  // For after the options have been read.
  void check() const {
    requirePositive('V', ratioX, ratioY, ratioZ);
    printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n", ratioX, ratioY, ratioZ);
  }
};
