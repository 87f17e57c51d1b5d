// Where the grey values of a range gather around the vertices of a surface.
#pragma once

#include <optional>
#include <vector>

#include "lib/volume/volume.h"

// For each vertex the centre of the voxels from `low` to below `high` within 3 voxels, nothing when
// there are none. With `widen` the ball grows up to a radius of 6 until it holds more than two.
std::vector<std::optional<Fvector3d>> calculate_cmass(const std::vector<Fvector3d> &positions,
                                                      const Volume<unsigned char> &volume,
                                                      float low, float high, bool widen);
