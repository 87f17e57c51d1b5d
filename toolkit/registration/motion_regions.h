// Shows where the frames of a grey-level series differ.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// Smooths the frames in place, and returns the mean absolute difference between consecutive frames
// for each voxel.
Volume<unsigned char> DetectMotionRegionInCardiacSequence(
    std::vector<Volume<unsigned char>> &frames);
