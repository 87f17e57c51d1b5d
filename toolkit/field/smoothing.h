// More ways to smooth a deformation field, and a field on a finer grid.
#pragma once

#include "lib/volume/volume.h"

// One pass along columns, rows and slices in turn, each with a running mean of seven vectors.
void SmoothDeformationField_FastImplementation(Volume<Fvector3d> &field);

// The next two replace the labels by 100 on tissue boundaries and 0 elsewhere. Boundaries are held,
// unless `edgesAlso`.

// Boundary voxels move where the field folds or stretches much.
void smoothWithinTissues(Volume<unsigned char> &labels, Volume<Fvector3d> &field, int passes,
                         float step, bool edgesAlso);

// A running mean of three vectors along each axis in turn.
void smoothWithinTissuesAlongAxes(Volume<unsigned char> &labels, Volume<Fvector3d> &field,
                                  int passes, bool edgesAlso);

// On a grid whose sides are multiplied by the factor; vectors keep their length.
Volume<Fvector3d> UpsampleDeformationField(const Volume<Fvector3d> &field, int factor);
