// Smoothing of deformation fields by the displacements of neighbouring voxels.
#pragma once

#include "toolkit/xyz/fields.h"
#include "toolkit/xyz/points.h"

namespace xyz {

// Offsets of a cube with a side of n voxels, the centre first, then shell by shell. They are
// divided by rx, ry and rz and rounded, halves up, so some offsets may occur several times.
points generate_hood_byIncreasingRadius(int n, float rx, float ry, float rz);

// Moves each displacement by the fraction `weight` towards the mean of its 124 neighbours. The
// field is smoothed in place, so neighbours that come earlier in the volume have already changed.
// Targets stay inside the volume.
void Smooth_DeformationField(deformationfield &f, float weight);
// The same with 26 neighbours and less smoothing on edges. The edge strength of a voxel is its
// value in `edges` times the value of `targets` at its target.
void Smooth_DeformationField_With_Edge_Preserving(deformationfield &f, const bbox &edges,
                                                  const bbox &targets, float weight);
// Replaces each displacement v with weight * v + (1 - weight) * m, where m is the mean of its 26
// neighbours in the old field.
void Smooth_DeformationField_Without_BoundaryConstraints(deformationfield &f, float weight);

// Markov smoothing: pulls each displacement of u towards its neighbours within the radius, with the
// strength lambda, but keeps u close to u0. Takes up to 30 iterations.
void Markov_Smoothing(const deformationfield &u0, deformationfield &u, int radius, float lambda);
// The same with a weaker pull where the map W is high. Writes the weights to "temp.weight".
void Markov_Smoothing_Weights(const deformationfield &u0, deformationfield &u, int radius,
                              const dbox &W, float lambda);
// Also keeps u close to u0, but with a robust prior on the deviation a from the mean of the
// neighbours: reduces the sum of (u - u0)^2 + lambda * (1 - exp(-a^2 / (2 V))) over all components.
// V holds the variances; values below 0.005 are raised to 0.005.
void Markov_Smoothing_Prior(const deformationfield &u0, deformationfield &u, int radius, dbox &V,
                            float lambda);

}  // namespace xyz
