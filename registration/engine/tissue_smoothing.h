// Smoothing of a field that regards the model's tissue boundaries.
#pragma once

#include "lib/field/field_smoothing.h"
#include "registration/engine/settings.h"

// Plain passes with the factor set.
void SmoothDeformationField(Volume<Fvector3d> &field, const Volume<ImgAttribute> &model,
                            const SmoothingSettings &settings);

// Passes inside the brain only, weaker as the ratio of iterations done grows.
void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field,
                                              const Volume<ImgAttribute> &model, float ratio,
                                              const SmoothingSettings &settings);
