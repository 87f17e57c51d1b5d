// Smooths a field with regard to the model's tissue boundaries.
#pragma once

#include "lib/field/field_smoothing.h"
#include "registration/engine/settings.h"

// DfmSmthTimes passes with the factor DfmSmthCoeff. If SmoothingTimes is at least 2, each changes
// vectors on ventricle edges by at most 3 voxels.
void SmoothDeformationField(Volume<Fvector3d> &field, const Volume<ImgAttribute> &model,
                            const SmoothingSettings &settings);

// SmoothingTimes passes inside the brain, which become weaker during a run.
void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field,
                                              const Volume<ImgAttribute> &model, float ratio,
                                              const SmoothingSettings &settings);
