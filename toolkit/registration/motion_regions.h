// Where the frames of a grey-level series differ.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// The mean difference of each voxel's smoothed grey value from frame to frame. The frames keep
// their smoothed values.
Volume<unsigned char> DetectMotionRegionInCardiacSequence(
    std::vector<Volume<unsigned char>> &frames);
