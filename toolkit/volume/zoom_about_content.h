// Enlarges the content of a volume whose slices are twice as thick as its pixels are wide.
#pragma once

#include <string>

// Reads and writes a byte volume. Enlarges it by `ratio` about the centre of its voxels above 10,
// which moves to the middle of the volume. The voxels of the result are cubes.
void Scale3DImageByLinearInterpolation(const std::string &input, const std::string &output,
                                       int rows, int columns, float ratio);
