// More ways to smooth deformation fields, and upsampling.
#pragma once

#include "lib/volume/volume.h"

// One pass along each axis in turn. Moves each vector halfway to the running mean of seven vectors.
void SmoothDeformationField_FastImplementation(Volume<Fvector3d> &field);

// The next two functions overwrite the labels: 100 on tissue boundaries, 0 elsewhere. Boundary
// voxels keep their vectors unless `edgesAlso` is set.

// Boundary voxels also change where the local volume shrinks to 0.3 or less, or grows more than
// threefold.
void smoothWithinTissues(Volume<unsigned char> &labels, Volume<Fvector3d> &field, int passes,
                         float step, bool edgesAlso);

// Each pass takes a running mean of three vectors along each axis in turn.
void smoothWithinTissuesAlongAxes(Volume<unsigned char> &labels, Volume<Fvector3d> &field,
                                  int passes, bool edgesAlso);

// Interpolates the field on a grid with `factor` times as many voxels along each axis. The vectors
// are not rescaled.
Volume<Fvector3d> UpsampleDeformationField(const Volume<Fvector3d> &field, int factor);
