// More filters for short sequences with one vector per frame (see lib/field/frame_filters.h). All
// results are computed from the old vectors. Sequences that are too short for a filter stay
// unchanged.
#pragma once

#include "lib/field/frame_filters.h"

// Replaces each vector by the weighted mean of itself (weight `centre`) and its neighbours in time
// (weight 1).
void LaplacianSmooth(FrameVectors &sequence, float centre);
inline void JacobSmoothing(FrameVectors &sequence) {
  LaplacianSmooth(sequence, 1);
}

// Takes the mean of three frames. The first and the last frame are pulled towards the linear
// extrapolation of the two frames next to them.
void PredictBasedSmooth(FrameVectors &sequence);

// Replaces each frame of a cycle by a prediction: the previous frame, plus a third of the change
// from two frames before to one frame after.
void MotionSmoothness(FrameVectors &sequence);

// Replaces the sequence by its least-squares straight line over time.
void LinearApproximation(FrameVectors &sequence);
