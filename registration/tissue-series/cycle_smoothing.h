// Smooths the fields of a heart cycle, in which the last frame is followed by the first.
#pragma once

#include "registration/engine/series_smoothing.h"

// Returns, for each vector, the mean of its neighbours minus the vector itself. The fields map the
// first frame to each frame. The result for the first frame is 0.
std::vector<Volume<Fvector3d>> DifferenceOfInitialDeformationFieldFromLastResolution(
    const FieldFrames &fields);

// Smooths fields that each map one frame to the next: within each frame, and over time along the
// motion that they describe.
void smoothMotion(const FieldFrames &fields, const SeriesSmoothing &smoothing);
