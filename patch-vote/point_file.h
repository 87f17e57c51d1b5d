// Text files of points, three numbers each.
#pragma once

#include <array>
#include <string>
#include <vector>

using Point = std::array<float, 3>;

// The complete points of a file. A last point without a line break or blank behind it is an odd
// case of these files: the alignment does not count it.
std::vector<Point> readPoints(const std::string &name, bool countsUnfinished);
