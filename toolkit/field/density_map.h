#pragma once

#include <string>

#include "lib/volume/volume.h"

// A simple density map: every voxel with the label moves as a whole by its own vector.
void TESSALmap_DirectWay(const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                         int label, const std::string &path);
