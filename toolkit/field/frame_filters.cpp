/*
 * Smooths short sequences of vectors over time, in place. Each filter returns early if there are
 * too few frames, and those that use neighbours first copy the sequence, because they overwrite
 * frames that later steps still need.
 */
#include "toolkit/field/frame_filters.h"

#include <cmath>

void LaplacianSmooth(FrameVectors &sequence, float centre) {
  const FrameVectors old = sequence;
  const int last = int(old.size()) - 1;
  if (last < 1) return;
  sequence[0] = (old[1] + centre * old[0]) / (1 + centre);
  sequence[last] = (old[last - 1] + centre * old[last]) / (1 + centre);
  for (int t = 1; t < last; t++)
    sequence[t] = (old[t - 1] + centre * old[t] + old[t + 1]) / (2 + centre);
}

void PredictBasedSmooth(FrameVectors &sequence) {
  const FrameVectors old = sequence;
  const int last = int(old.size()) - 1;
  if (last < 2) return;
  JacobSmoothing(sequence);
  // Replaces the ends that JacobSmoothing has just set, using the old vectors. This is (3 * old[0]
  // + 2 * (2 * old[1] - old[2])) / 5, so the extrapolation weighs 2 of 5.
  sequence[0] = (4.0f * old[1] + 3.0f * old[0] - 2.0f * old[2]) / 5.0f;
  sequence[last] = (4.0f * old[last - 1] + 3.0f * old[last] - 2.0f * old[last - 2]) / 5.0f;
}

void MotionSmoothness(FrameVectors &sequence) {
  typedef double Doubles __attribute__((vector_size(32)));
  const FrameVectors old = sequence;
  const int n = old.size();
  if (n < 2) return;
  for (int t = 0; t < n; t++) {
    // Adding n keeps the index from being negative: for t = 0 and n = 5 the frames are 1, 3 and 4.
    const Lanes change = old[(t + 1) % n] - old[(t - 2 + n) % n];
    const Doubles predicted = __builtin_convertvector(old[(t - 1 + n) % n], Doubles) +
                              __builtin_convertvector(change, Doubles) / 3.0;
    sequence[t] = __builtin_convertvector(predicted, Lanes);
  }
}

void LinearApproximation(FrameVectors &sequence) {
  const int n = sequence.size();
  if (n < 2) return;
  const float middle = (n - 1) / 2.0;
  Lanes mean = {};
  for (const Lanes &v : sequence) mean += v / float(n);
  float squares = 0;
  for (int t = 0; t < n; t++) squares += (t - middle) * (t - middle);
  // Dividing the times by this length gives them a unit norm. At least two frames keep it above 0.
  const float length = std::sqrt(double(squares));
  Lanes slope = {};
  for (int t = 0; t < n; t++) slope += (sequence[t] - mean) * ((t - middle) / length);
  for (int t = 0; t < n; t++) sequence[t] = mean + (t - middle) * slope / length;
}
