/*
 * Lists in advance which frames are averaged for each frame, so that filtering is only a weighted
 * sum divided by the stored total.
 */
#include "lib/field/frame_filters.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

GuassianSmooth::GuassianSmooth(int frames, int reach, double sigma, Ends ends)
    : reach_(reach), taps_(std::max(frames, 0)), sums_(taps_.size()) {
  for (int k = -reach; k <= reach; k++)
    weights_.push_back(std::exp(-double(k) * k / (2 * sigma * sigma)));
  for (int i = 0; i < frames; i++)
    for (int j = i - reach; j <= i + reach; j++) {
      if (ends == Ends::open && (j < 0 || j >= frames)) continue;
      const float weight = weights_[j - i + reach];
      // Wraps negative indices too: with 10 frames, -2 becomes 8.
      taps_[i].push_back({(j % frames + frames) % frames, weight});
      sums_[i] += weight;
    }
}

void GuassianSmooth::operator()(Lanes *sequence, FrameVectors &scratch) const {
  // Later sums still need the original values of frames that have already been overwritten.
  scratch.assign(sequence, sequence + frames());
  for (int i = 0; i < frames(); i++) {
    Lanes sum = {};
    for (const Tap &tap : taps_[i]) sum += scratch[tap.frame] * tap.weight;
    sequence[i] = sum / sums_[i];
  }
}

void GuassianSmooth::printWeights() const {
  for (int k = -reach_; k <= reach_; k++) printf("%2d:  %f\n", k, weights_[k + reach_]);
}
