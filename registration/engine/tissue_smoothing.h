// Smooths a field while preserving the model's ventricle edges.
#pragma once

#include "lib/field/field_smoothing.h"
#include "registration/engine/settings.h"

// Smooths the whole field in DfmSmthTimes passes with the factor DfmSmthCoeff. If SmoothingTimes is
// at least 2, each pass changes displacements on ventricle edges by at most 3 voxels.
void SmoothDeformationField(Volume<Fvector3d> &field, const Volume<ImgAttribute> &model,
                            const SmoothingSettings &settings);

// Smooths the field inside the brain in SmoothingTimes passes. If there are at least 2, they hardly
// change displacements on ventricle edges. The passes become weaker during a run. `ratio` is the
// fraction of the iterations done.
void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field,
                                              const Volume<ImgAttribute> &model, float ratio,
                                              const SmoothingSettings &settings);
