// The corners of the box around the voxels that are not 0, which it also prints.
#pragma once

#include "lib/volume/volume.h"

void FindBoundingBoxFromUCImg(const Volume<unsigned char> &volume, Ivector3d &largest,
                              Ivector3d &smallest);
