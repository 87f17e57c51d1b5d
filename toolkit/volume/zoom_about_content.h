// Enlarges the content of a volume whose slices are twice as thick as its pixels are wide.
#pragma once

#include <string>

// Reads a byte volume, enlarges its content by `ratio` and writes a volume with the same number of
// voxels, which are now cubes. The centre of the voxels above 10 moves to the middle of the volume.
void Scale3DImageByLinearInterpolation(const std::string &input, const std::string &output,
                                       int rows, int columns, float ratio);
