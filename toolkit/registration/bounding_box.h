// Finds and prints the corners of the box around all non-zero voxels.
#pragma once

#include "lib/volume/volume.h"

void FindBoundingBoxFromUCImg(const Volume<unsigned char> &volume, Ivector3d &largest,
                              Ivector3d &smallest);
