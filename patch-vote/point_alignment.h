// Finds the shift that aligns one set of points with another.
#pragma once

#include "patch-vote/point_files.h"

// A note for the help texts.
constexpr char crestIsStraight[] =
    "On the crest of the rectum, the shift can be up to three slices wrong, as the crest is almost "
    "straight";

struct Alignment {
  std::vector<Point> moving;    // as read, not shifted
  std::array<double, 3> shift;  // to be added to the moving points
};

// Reads both files, registers the moving points to the fixed ones and prints the result. Ends the
// program if no shift is found.
Alignment alignPointFiles(const std::string &fixedFile, const std::string &movingFile);
