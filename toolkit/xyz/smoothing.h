// Smoothing of deformation fields by the displacements of neighbouring voxels.
#pragma once

#include "toolkit/xyz/fields.h"
#include "toolkit/xyz/points.h"

namespace xyz {

// The offsets of a cube of n voxels, the centre first, then shell by shell. They are divided by the
// resolutions and rounded, halves up, so that some repeat.
points generate_hood_byIncreasingRadius(int n, float rx, float ry, float rz);

// Moves each displacement toward the mean of its 124 neighbours, by the weight, in place:
// neighbours before it have moved already. No voxel is sent out of the volume.
void Smooth_DeformationField(deformationfield &f, float weight);
// The same with 26 neighbours and less weight where edges are: a voxel's value in `edges` counts
// times the value in `targets` at the place it is sent to.
void Smooth_DeformationField_With_Edge_Preserving(deformationfield &f, const bbox &edges,
                                                  const bbox &targets, float weight);
// The mean of 26 neighbours of the old field, blended with `weight` times the old displacement.
void Smooth_DeformationField_Without_BoundaryConstraints(deformationfield &f, float weight);

// Markov smoothing: up to 30 joint steps of all voxels that keep u close to u0 while pulling each
// displacement toward those within the radius.
void Markov_Smoothing(const deformationfield &u0, deformationfield &u, int radius, float lambda);
// The pull fades where the map W is high. Writes the weights to "temp.weight".
void Markov_Smoothing_Weights(const deformationfield &u0, deformationfield &u, int radius,
                              const dbox &W, float lambda);
// A robust prior on the deviation from the neighbours' mean, with the variances V, which are raised
// to at least 0.005.
void Markov_Smoothing_Prior(const deformationfield &u0, deformationfield &u, int radius, dbox &V,
                            float lambda);

}  // namespace xyz
