#pragma once

#include <string>

#include "lib/volume/volume.h"

// Writes a simple density map of one label, as bytes. Each voxel with this label is moved as a
// whole by its own displacement, and adds a total of 100 to the voxels around its target. Sums
// above 255 are stored as 255.
void TESSALmap_DirectWay(const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                         int label, const std::string &path);
