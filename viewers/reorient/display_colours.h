// The colours in which the 256 grey levels are displayed.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/vectors.h"

// Gamma correction of a grey level; gamma above 1 brightens.
int transferred(float gamma, int level);

// Returns the display colours of the grey levels, starting with level 0: one colour per line of the
// colour map file, at most 256. If the file cannot be opened, returns 256 shades of grey.
std::vector<UCvector3d> displayColours(const std::string &colourMap, float gamma);

// All levels, in an order that spreads the first ones evenly: 0, 128, 64, 192 ... Displays with few
// colours can only show the first ones exactly.
std::vector<int> levelsInHalvingSteps();

// Index of the colour that is most similar to `wanted`.
int nearestColour(const std::vector<UCvector3d> &colours, const UCvector3d &wanted);
