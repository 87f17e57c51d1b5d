// Smoothing of the fields of a heart cycle. Its frames are neighbours in a ring: the last one is
// followed by the first.
#pragma once

#include "registration/engine/series_smoothing.h"

// For fields that lead from the first frame to every other: by how much each vector differs from
// the mean of its neighbours. The first frame stays 0.
std::vector<Volume<Fvector3d>> DifferenceOfInitialDeformationFieldFromLastResolution(
    const FieldFrames &fields);

// An earlier form for such fields: without these differences, and almost holding edges.
void SmoothDeformationField_record(const FieldFrames &fields, const AttributeFrames &models,
                                   const SeriesSmoothing &smoothing);

// For fields that each lead to the next frame: over time they are smoothed along the motion itself.
void smoothMotion(const FieldFrames &fields, const SeriesSmoothing &smoothing);

// An earlier form, which closes the cycle and draws fields to the inverse of their counterparts.
void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing);
