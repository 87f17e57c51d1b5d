// Smooths a deformation field within the tissue of a segmented volume.
#pragma once

#include "lib/volume/volume.h"

struct RegularizationSettings {
  int passes = 50;
  // How strongly the original field is kept at tissue boundaries and elsewhere, 0 to 1.
  float BoundaryConfd = 0, NonBndConfd = 0;
  float DeformationStep = 0.5f;
};

// Moves each vector towards the mean of its neighbours, within the tissue and a layer of one voxel
// around it. The layer gets the label 1 in `labels`, which are then written to cap.img. The whole
// field is also shifted, by half a voxel in rows, columns and slices.
void SmoothDeformationFieldByRegularization(Volume<unsigned char> &labels, Volume<Fvector3d> &field,
                                            const RegularizationSettings &settings);

// Returns the field on a grid that is coarser by `factor`. The vector of voxel p is the mean of the
// (2 * factor)^3 old vectors (fewer at the border) around position factor * p - 0.5, so that even a
// factor of 1 shifts the field by half a voxel. Voxels without an inverse are left out. The
// vectors' lengths are not adapted to the new voxels.
Volume<Fvector3d> DownsampleDeformationField(const Volume<Fvector3d> &field, int factor);
