// Reads the point files through which the patch-vote programs exchange data.
#pragma once

#include <array>
#include <string>
#include <vector>

using Point = std::array<float, 3>;

// For the help of all programs that read points.
constexpr char pointFormat[] = "Point files contain one point per line: column, row and slice";

// Reads points, three numbers each. If `countsUnfinished` is false, a last point that is not
// followed by white space is ignored: the results of the alignment depend on this.
std::vector<Point> readPoints(const std::string &name, bool countsUnfinished);
