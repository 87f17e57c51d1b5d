#pragma once

#include <string>

#include "lib/volume/volume.h"

// Writes a simple density map: each voxel with the label is moved as a whole by its own
// displacement. 100 stands for one voxel.
void TESSALmap_DirectWay(const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                         int label, const std::string &path);
