// More filters for short sequences with one vector per frame (see lib/field/frame_filters.h). All
// results are computed from the old vectors. Sequences that are too short for a filter stay
// unchanged.
#pragma once

#include "lib/field/frame_filters.h"

// Replaces each vector with the weighted mean of itself (weight `centre`) and its neighbours in
// time (weight 1).
void LaplacianSmooth(FrameVectors &sequence, float centre);
inline void JacobSmoothing(FrameVectors &sequence) {
  LaplacianSmooth(sequence, 1);
}

// Replaces each vector with the mean over three frames. The first and the last vector are instead
// pulled towards the linear extrapolation of the two vectors next to them.
void PredictBasedSmooth(FrameVectors &sequence);

// For cycles: replaces the vector of each frame t with a prediction, the vector of frame t - 1 plus
// a third of the change from frame t - 2 to frame t + 1.
void MotionSmoothness(FrameVectors &sequence);

// Replaces the sequence with a straight line over time, fitted by least squares.
void LinearApproximation(FrameVectors &sequence);
