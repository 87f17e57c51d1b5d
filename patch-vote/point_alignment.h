// The shift that brings one set of points onto another.
#pragma once

#include "patch-vote/text_files.h"

struct Alignment {
  std::vector<Point> moving;
  std::array<double, 3> shift;
};

// Reads both files, registers the points and prints how it went. Ends the program without a result.
Alignment alignPointFiles(const std::string &fixedFile, const std::string &movingFile);
