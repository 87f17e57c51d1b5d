// Landmarks: points of the input and the points of the target to which they are to be carried.
#pragma once

#include <vector>

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// A point of the input and the point of the target to which it belongs, in grid units.
struct Landmark {
  Fvector3d source, target;
  Ivector3d tied;  // the grid point that moves as far as the landmark
};

// Reads the point files; with -l the user first places more landmarks in external programs. Leaves
// out pairs outside the grid, although a target may lie beyond its last points.
std::vector<Landmark> readLandmarks(const Settings &settings);

// Pulls a grid point to a position, also between grid points. Most grid points have no spring.
struct Spring {
  float tied;  // 0 or 1
  float target[3];
};
Volume<Spring> tieLandmarks(const Settings &settings, const std::vector<Landmark> &landmarks);
