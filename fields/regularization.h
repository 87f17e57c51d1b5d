// Smoothing of a field within a segmented volume. All voxels move at once: none sees another's new
// vector before the next pass.
#pragma once

#include "lib/volume/volume.h"

struct RegularizationSettings {
  int passes = 50;
  // How strongly voxels on tissue boundaries and elsewhere hold to the field as it was.
  float BoundaryConfd = 0, NonBndConfd = 0;
  float DeformationStep = 0.5f;
};

// Pulls the field to the mean of its neighbours within the tissue and a one-voxel cap around it.
// The cap gets the label 1 and is written as "cap.img".
void SmoothDeformationFieldByRegularization(Volume<unsigned char> &labels, Volume<Fvector3d> &field,
                                            const RegularizationSettings &settings);

// The next two replace the labels by 100 on tissue boundaries and 0 elsewhere. Boundaries are held,
// unless `edgesAlso`.

// Boundary voxels move where the field folds or stretches much.
void smoothWithinTissues(Volume<unsigned char> &labels, Volume<Fvector3d> &field, int passes,
                         float step, bool edgesAlso);

// A running mean of three vectors along each axis in turn.
void smoothWithinTissuesAlongAxes(Volume<unsigned char> &labels, Volume<Fvector3d> &field,
                                  int passes, bool edgesAlso);

// The field on a grid whose sides are divided or multiplied by the factor; vectors keep their
// length.
Volume<Fvector3d> DownsampleDeformationField(const Volume<Fvector3d> &field, int factor);
Volume<Fvector3d> UpsampleDeformationField(const Volume<Fvector3d> &field, int factor);
