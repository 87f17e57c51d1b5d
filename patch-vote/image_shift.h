#pragma once

#include <array>
#include <string>

// Moves an image by so many voxels along its own axes, puts it on the fixed image's grid, and
// prints where the two lie.
void shiftImage(const std::array<double, 3> &shift, const std::string &fixedName,
                const std::string &movingName, const std::string &outputName, bool nearest);
