// More filters for short sequences of vectors (lib/field/frame_filters.h). They treat the three
// components alike. Every result is computed from the old vectors. A sequence that is too short for
// a filter comes back as it is.
#pragma once

#include "lib/field/frame_filters.h"

// The mean of a frame, counted `centre` times, and the one or two next to it.
void LaplacianSmooth(FrameVectors &sequence, float centre);
inline void JacobSmoothing(FrameVectors &sequence) {
  LaplacianSmooth(sequence, 1);
}

// The mean of three frames; the first and the last are drawn to where the two next to them lead.
void PredictBasedSmooth(FrameVectors &sequence);

// Predicts each frame of a cycle from its neighbours.
void MotionSmoothness(FrameVectors &sequence);

// Puts the sequence on its best straight line over time.
void LinearApproximation(FrameVectors &sequence);
