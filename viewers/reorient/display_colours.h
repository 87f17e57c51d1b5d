// The colours that the 256 grey levels are shown in.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/vectors.h"

// What a display makes of a level so that it looks as bright as meant: gamma above 1 brightens.
int transferred(float gamma, int level);

// For the first levels, all 256 or as many as the colour map file has lines. Without a file that
// opens they are greys.
std::vector<UCvector3d> displayColours(const std::string &colourMap, float gamma);

// All levels, so that those at the beginning are spread evenly: 0, 128, 64, 192 ... Displays with
// few colours give only the first ones.
std::vector<int> levelsInHalvingSteps();

// The colour nearest to a wanted one, as an index.
int nearestColour(const std::vector<UCvector3d> &colours, const UCvector3d &wanted);
