// Smoothing of a field within a segmented volume.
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

// The field on a grid whose sides are divided by the factor; vectors keep their length.
Volume<Fvector3d> DownsampleDeformationField(const Volume<Fvector3d> &field, int factor);
