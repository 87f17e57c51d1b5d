// For each vertex of a surface, finds the centre of the nearby voxels in an intensity range.
#pragma once

#include <optional>
#include <vector>

#include "lib/volume/volume.h"

// Returns for each vertex the centre of the voxels within a radius of 3 that have an intensity in
// [low, high), or nullopt if there are none. If `widen` is set, the radius grows until the ball
// contains more than two such voxels, but at most to 6. Positions in the ball are truncated to
// voxels, so the centre can be up to one voxel too high along each axis.
std::vector<std::optional<Fvector3d>> calculate_cmass(const std::vector<Fvector3d> &positions,
                                                      const Volume<unsigned char> &volume,
                                                      float low, float high, bool widen);
