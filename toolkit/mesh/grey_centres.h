// Finds the centres of voxels in an intensity range around the vertices of a surface.
#pragma once

#include <optional>
#include <vector>

#include "lib/volume/volume.h"

// For each vertex: the centre of the voxels within a radius of 3 whose intensity is in [low, high),
// or nullopt if there are none. If `widen` is set, the radius grows until the ball contains more
// than two such voxels, but at most to 6.
std::vector<std::optional<Fvector3d>> calculate_cmass(const std::vector<Fvector3d> &positions,
                                                      const Volume<unsigned char> &volume,
                                                      float low, float high, bool widen);
