// An edge map without its sharp borders, so that places near an edge tell where it lies.
#pragma once

#include "lib/volume/volume.h"

// Smooths with a Gaussian over 5 x 5 x 5 voxels; the two outermost layers stay 0.
Volume<unsigned char> Get3dGradientFrom3dEdgeMap(const Volume<unsigned char> &volume, float sigma);

// Gives inner voxels without a strength the mean of their neighbours that have one.
void BluringCannyEdge(Volume<unsigned char> &strengths);
