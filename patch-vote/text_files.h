// The text files that these programs pass on: lines of numbers or names.
#pragma once

#include <array>
#include <sstream>
#include <string>
#include <vector>

// Ends the program when the file cannot be read.
std::istringstream openText(const std::string &name);

using Point = std::array<float, 3>;

// The complete points of a file. A last point without a line break or blank behind it is an odd
// case of these files: the alignment does not count it.
std::vector<Point> readPoints(const std::string &name, bool countsUnfinished);
