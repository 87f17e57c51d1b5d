// Landmarks: points in the input, and the points in the target to which they should move.
#pragma once

#include <vector>

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// A point in the input and the corresponding point in the target, in grid units.
struct Landmark {
  Fvector3d source, target;
  Ivector3d tied;  // the grid point that gets the landmark's displacement
};

// Reads the point files. With -l, the user also places landmarks in external programs. Leaves out
// pairs outside the grid, but a target point may lie beyond the grid's last points.
std::vector<Landmark> readLandmarks(const Settings &settings);

// Pulls a grid point towards a position, which may lie between grid points. Most grid points have
// no spring.
struct Spring {
  float tied;  // 1 if there is a spring, otherwise 0
  float target[3];
};
Volume<Spring> tieLandmarks(const Settings &settings, const std::vector<Landmark> &landmarks);
