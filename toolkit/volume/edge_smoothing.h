// Blurs edge maps, so that voxels near an edge also have an edge strength.
#pragma once

#include "lib/volume/volume.h"

// Smooths with a Gaussian over 5 x 5 x 5 voxels. The two outermost layers become 0.
Volume<unsigned char> Get3dGradientFrom3dEdgeMap(const Volume<unsigned char> &volume, float sigma);

// Sets each inner voxel without an edge to the mean strength of the edge voxels next to it.
void BluringCannyEdge(Volume<unsigned char> &strengths);
