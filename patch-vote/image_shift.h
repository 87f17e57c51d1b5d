#pragma once

#include <array>
#include <string>

// Shifts an image by `shift` voxels (columns, rows, slices) along its own axes. The result has the
// size and voxel size of the fixed image, but the origin and orientation of the moving one. Prints
// the negated shift in millimetres, and the orientations and origins of both images.
void shiftImage(const std::array<double, 3> &shift, const std::string &fixedName,
                const std::string &movingName, const std::string &outputName, bool nearest);
