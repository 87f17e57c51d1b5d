#pragma once

#include <vector>

#include "lib/volume/volume.h"

// Where the frames of a series differ: the mean difference of each voxel's smoothed grey value from
// frame to frame. The frames keep their smoothed values.
Volume<unsigned char> DetectMotionRegionInCardiacSequence(
    std::vector<Volume<ImgAttribute>> &frames);
