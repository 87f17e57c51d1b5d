// Smoothing of a field that regards the model's tissue boundaries.
#pragma once

#include "lib/field/field_smoothing.h"

struct SmoothingSettings {
  float DfmSmthCoeff = 0.5f;
  int DfmSmthTimes = 1;
  int SmoothingTimes = 0;  // passes that preserve edges; from 2 on, ventricle edges are held
  static constexpr int OverSmoothTimes = 3;
  unsigned char GMVN_EDGE = 100;  // the edge code of grey matter next to ventricle
};

// Plain passes with the factor set.
void SmoothDeformationField(Volume<Fvector3d> &field, const Volume<ImgAttribute> &model,
                            const SmoothingSettings &settings);

// Passes inside the brain only, weaker as the ratio of iterations done grows.
void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field,
                                              const Volume<ImgAttribute> &model, float ratio,
                                              const SmoothingSettings &settings);
