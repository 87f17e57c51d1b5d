// More ways to smooth deformation fields, and upsampling.
#pragma once

#include "lib/volume/volume.h"

// Smooths the field along each axis in turn: moves each vector halfway towards the mean of itself
// and the three vectors on either side. The means are approximate, because they come from a running
// sum of vectors that change at the same time.
void SmoothDeformationField_FastImplementation(Volume<Fvector3d> &field);

// The next two functions smooth a field, but keep the vectors on tissue boundaries unless
// `edgesAlso` is set. They overwrite the labels with 100 on these boundaries and with 0 elsewhere.

// In each pass, moves the vectors of voxels with a label other than 0 by the fraction `step`
// towards the mean of their 26 neighbours. Even without `edgesAlso`, this includes boundary voxels
// at which the volume shrinks to 30% or less, or grows more than threefold.
void smoothWithinTissues(Volume<unsigned char> &labels, Volume<Fvector3d> &field, int passes,
                         float step, bool edgesAlso);

// In each pass, smooths along each axis like SmoothDeformationField_FastImplementation, but moves
// each vector three quarters of the way towards the mean of itself and its two neighbours.
void smoothWithinTissuesAlongAxes(Volume<unsigned char> &labels, Volume<Fvector3d> &field,
                                  int passes, bool edgesAlso);

// Interpolates the field on a grid with `factor` times as many voxels along each axis. The vectors
// are not rescaled. Those at or beyond the field's last row, column or slice are 0.
Volume<Fvector3d> UpsampleDeformationField(const Volume<Fvector3d> &field, int factor);
