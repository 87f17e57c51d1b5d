// The last stage: pulls the boundary of the deformed ventricles onto the target's.
#pragma once

#include "pressure-warp/ventricles.h"

// Voxel offsets of a ball, in shells: element r has those that a ball of radius r adds to one of
// radius r - 1. The ball is flattened along the slices by `sliceRatio`.
using Shells = std::vector<std::vector<Ivector3d>>;
Shells makeShells(int largestRadius, float sliceRatio, int slices);

struct Pull {
  Fvector3d offset;  // in voxels
  bool found;
};

// The centroid, relative to `voxel`, of the target's boundary in the smallest ball that holds
// enough boundary voxels. If `normal` is given, each of them is weighted by how far it faces the
// same way.
Pull center_dist(const Settings &settings, const Ventricles &ventricles, const Shells &shells,
                 const Ivector3d &voxel, const Fvector3d *normal);

// Inverts the matrix in place. Leaves a singular matrix unchanged and returns false.
bool inverse(double (&matrix)[3][3]);

void pullBoundary(int counter, const Ventricles &ventricles, float strain, Body &body);
