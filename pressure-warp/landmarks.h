// Landmarks: points of the input and the points of the target to which they are to be carried.
#pragma once

#include <vector>

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// The grid points on which a landmark and its goal lie.
struct Landmark {
  Ivector3d source, target;
};

// Reads the point files; with -l the user first places more landmarks in outside programs. Pairs
// that the grid cannot hold are left out.
std::vector<Landmark> readLandmarks(const Settings &settings);

// What ties a grid point to its goal. Most grid points are free.
struct Spring {
  unsigned char tied;
  unsigned char target[3];
};
Volume<Spring> tieLandmarks(const Settings &settings, const std::vector<Landmark> &landmarks);
