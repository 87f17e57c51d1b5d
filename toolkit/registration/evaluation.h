// Counts the labels that still differ after a tissue registration.
#pragma once

#include "lib/volume/volume.h"

// Writes "Diff.sample<rate>.<iteration>": the number of model voxels whose label differs from the
// subject's label at the position given by the field, truncated to a voxel. Positions outside the
// subject have the label 0.
void EvaluationOfRegistration(const Volume<unsigned char> &model,
                              const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                              int rate, int iteration);
