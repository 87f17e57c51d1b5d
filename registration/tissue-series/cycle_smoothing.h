// Smoothing of the fields of a heart cycle. Its frames are neighbours in a ring: the last one is
// followed by the first.
#pragma once

#include "registration/engine/series_smoothing.h"

// For fields that lead from the first frame to every other: by how much each vector differs from
// the mean of its neighbours. The first frame stays 0.
std::vector<Volume<Fvector3d>> DifferenceOfInitialDeformationFieldFromLastResolution(
    const FieldFrames &fields);

// For fields that each lead to the next frame: over time they are smoothed along the motion itself.
void smoothMotion(const FieldFrames &fields, const SeriesSmoothing &smoothing);
