// The solver's last stage: pulls the boundary of the deformed ventricles onto the boundary of the
// target's ventricles.
#pragma once

#include "pressure-warp/ventricles.h"

// Voxel offsets of a ball, divided into shells: element r contains the offsets in a ball of radius
// r that are not in a ball of radius r - 1. `sliceRatio` is the slice spacing divided by the voxel
// width.
using Shells = std::vector<std::vector<Ivector3d>>;
Shells makeShells(int largestRadius, float sliceRatio, int slices);

struct Pull {
  Fvector3d offset;  // in voxels
  bool found;
};

// Returns the centroid, relative to `voxel`, of the target's boundary voxels in the smallest ball
// around it that contains enough of them. If `normal` is given, each voxel is weighted by how well
// its own normal matches `normal`.
Pull center_dist(const Settings &settings, const Ventricles &ventricles, const Shells &shells,
                 const Ivector3d &voxel, const Fvector3d *normal);

// Inverts the matrix in place. Leaves a singular matrix unchanged and returns false.
bool inverse(double (&matrix)[3][3]);

void pullBoundary(int counter, const Ventricles &ventricles, float strain, Body &body);
