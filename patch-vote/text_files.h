// Reads the text files through which the patch-vote programs exchange data.
#pragma once

#include <array>
#include <string>
#include <vector>

using Point = std::array<float, 3>;

// Reads points, three numbers each. If `countsUnfinished` is false, a last point that is not
// followed by white space is ignored: the results of the alignment depend on this.
std::vector<Point> readPoints(const std::string &name, bool countsUnfinished);
