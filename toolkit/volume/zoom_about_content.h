// Enlarging what a volume shows, whose slices are taken to lie twice as far apart as rows and
// columns.
#pragma once

#include <string>

// Moves the centre of the voxels above 10 to the middle of the volume and all else away from there
// by the ratio. Reads and writes a volume of bytes.
void Scale3DImageByLinearInterpolation(const std::string &input, const std::string &output,
                                       int rows, int columns, float ratio);
