// Smooths the fields of a heart cycle, in which the last frame is followed by the first.
#pragma once

#include "registration/engine/series_smoothing.h"

// For fields that lead from the first frame to every other one. Returns, for each vector, the mean
// of its neighbours minus the vector itself. The result for the first frame is 0.
std::vector<Volume<Fvector3d>> DifferenceOfInitialDeformationFieldFromLastResolution(
    const FieldFrames &fields);

// For fields that each lead from one frame to the next. Smooths them within each frame, and over
// time along the motion that they describe.
void smoothMotion(const FieldFrames &fields, const SeriesSmoothing &smoothing);
