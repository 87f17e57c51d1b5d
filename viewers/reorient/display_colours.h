// The colours in which the 256 grey levels are displayed.
#pragma once

#include <string>
#include <vector>

#include "lib/numeric/vectors.h"

// Gamma correction of a grey level; gamma above 1 brightens.
int transferred(float gamma, int level);

// Returns the colours of the grey levels from 0 on: one for each line of the colour map file, 256
// at most. If the file cannot be opened, returns 256 greys.
std::vector<UCvector3d> displayColours(const std::string &colourMap, float gamma);

// All levels in an order whose beginning is always spread evenly: 0, 128, 64, 192 ... Displays with
// few colours can only show the first ones.
std::vector<int> levelsInHalvingSteps();

// Index of the colour that is most similar to `wanted`.
int nearestColour(const std::vector<UCvector3d> &colours, const UCvector3d &wanted);
