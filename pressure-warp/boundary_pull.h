// The last stage: the boundary of the deformed ventricles is pulled onto that of the target's.
#pragma once

#include "pressure-warp/ventricles.h"

// The voxel offsets of a ball around a voxel, flattened along the slices: those that a ball of
// radius r has more than the one before it are in place r.
using Shells = std::vector<std::vector<Ivector3d>>;
Shells makeShells(int largestRadius, float sliceRatio, int slices);

struct Pull {
  Fvector3d offset;  // in voxels
  bool found;
};

// The centre of the boundary around a voxel of the target, in the smallest ball that holds enough
// of it. With a normal only boundary that faces the same way counts.
Pull center_dist(const Settings &settings, const Ventricles &ventricles, const Shells &shells,
                 const Ivector3d &voxel, const Fvector3d *normal);

// Replaces the matrix by its inverse; a singular one stays, and false is returned.
bool inverse(double (&matrix)[3][3]);

void pullBoundary(int counter, const Ventricles &ventricles, float strain, Body &body);
