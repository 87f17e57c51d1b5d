// MNI tag point files: text files with points in millimetres. x increases with the column, z with
// the slice, and y decreases with the row.
#pragma once

#include "lib/program/option_lines.h"

constexpr char tagAxes[] =
    "\n\tPoints are in mm from the centre of the first voxel, not in scanner coordinates: x "
    "increases with the column, y decreases with the row, z increases with the slice.";

constexpr char tagHeader[] = "MNI Tag Point File\nVolumes = 1;\n\nPoints =";

// The voxel size and the size of the slices, set by options -V and -X.
struct TagGrid {
  float ratioX = 0.9375, ratioY = 0.9375, ratioZ = 1.5;
  int image_size = 256;

  OptionLines options() {
    return {{Option('V', numbersFor<'x'>('V', 3, &ratioX, &ratioY, &ratioZ)),
             "voxel width, voxel height and slice spacing, in mm",
             {"<float>x<float>x<float>", "0.9375x0.9375x1.5"}},
            {'X', "width and height of the slices, in voxels", &image_size}};
  }
  // Call this after reading the options. Ends the program if a value is invalid, and prints the
  // voxel size.
  void check() const {
    requirePositive('V', ratioX, ratioY, ratioZ);
    printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n", ratioX, ratioY, ratioZ);
  }
};
